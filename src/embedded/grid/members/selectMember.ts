import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { tellPage } from "../../host/events.ts";
import {
  handleRequestError,
  redirectToLoginOnAuthError,
  showServerValidationError,
} from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { forOpenDashboard, getSid } from "../../host/page.ts";
import { addressOf, request } from "../../host/request.ts";
import { componentOf } from "../../host/widgets.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { typeOf } from "../state/readGridState.ts";
import { type CellMember, findSelectedBy, focusPathOf, memberOf, sideOf } from "./cellMember.ts";

/** The widgets that are linked to this one follow. Who selects a member again ends that. */
export async function selectMember(grid: GridWidget, place: GridPlace): Promise<void> {
  const { host, selection, wishes } = grid;
  const { changes } = wishes;
  const side = sideOf(grid);
  const member = memberOf(grid, place, side);
  if (!member.hostcode || place.isTotal || typeOf(host.widgetRecord) === "trend") return;
  const { line } = place;
  const focusPath = focusPathOf(grid, place, side);
  const takeBack = selection.mark(side === "row" ? line : undefined, focusPath);
  const position = side === "row" ? line.top.index : (member.focusIndex ?? 0);
  const body = {
    focusIndex: position + countRowsBefore(grid),
    focusPath,
    focusHostCode: member.hostcode,
    focusName: member.memberDescription ?? member.hostcode,
  };

  const component = componentOf(host.widgetId);
  component?.setLoading?.(true);
  selection.asked = [...selection.asked, body];
  const sid = getSid();
  const path = ["api", "dashboards", sid ?? "", "widgets", host.widgetId, "select-member"];
  try {
    const asked = request(addressOf(...path), { method: "POST", body });
    const answer = await forOpenDashboard(asked, sid);
    const turn = selection.asked.indexOf(body);
    // A later selection that has been answered before holds.
    if (answer === undefined || turn < 0) return;
    selection.asked = selection.asked.slice(turn + 1);
    const own = take(grid, answer, wishes.changes !== changes);
    if (side === "row") selection.confirm(line, own?.selectedMember);
    tellKnowledge(grid, member, body.focusName);
  } catch (failure) {
    takeBack();
    handleRequestError([redirectToLoginOnAuthError, showServerValidationError])(failure);
  } finally {
    selection.asked = selection.asked.filter((other) => other !== body);
    component?.setLoading?.(false);
  }
}

/** On the pages before this one. Without pages, a row knows its place among all. */
function countRowsBefore({ state }: GridWidget): number {
  const { pageSize, currentPage } = state.gridData.pageData ?? {};
  if (state.gridView.infiniteGridScrolling || !pageSize || !currentPage) return 0;
  return pageSize * (currentPage - 1);
}

/**
 * The rows of this grid are there already, some of them opened. Its user may have changed more of it since.
 * Gives what else the answer tells of it.
 */
function take({ host }: GridWidget, answer: unknown, isOutdated: boolean): JsonObject | undefined {
  const given = toObject(answer);
  const { swapGrid, ...own } = given;
  const { properties, context, ...selection } = own;
  const isOwn = isSameId(given.id, host.widgetId);
  host.updateWidget(isOwn ? (isOutdated ? selection : own) : given);
  return isOwn ? own : undefined;
}

/** What people know about the member may be on show. */
function tellKnowledge(grid: GridWidget, member: CellMember, memberDisplayText: string): void {
  const { keyId, dimId, displayText } = findSelectedBy(grid, member.groupBy) ?? {};
  if (!(Number(keyId ?? -1) >= 0)) return;
  tellPage("updateKManMemberInfo", {
    infoType: "member",
    hostCode: member.hostcode,
    dimId,
    keyId,
    memberDisplayText,
    dimDisplayText: displayText,
  });
}
