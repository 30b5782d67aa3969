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

/**
 * Selects a member, which also changes the widgets that are linked to this one. If it was already selected,
 * this removes the selection.
 */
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
    // The answer to a later selection has already arrived. It takes precedence.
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

/**
 * Returns the number of rows on the pages before this one. Without pages, `index` already counts all rows.
 */
function countRowsBefore({ state }: GridWidget): number {
  const { pageSize, currentPage } = state.gridData.pageData ?? {};
  if (state.gridView.infiniteGridScrolling || !pageSize || !currentPage) return 0;
  return pageSize * (currentPage - 1);
}

/**
 * Passes the answer to the page, but without the rows of this grid, because some of them may be expanded. If
 * the grid has changed since the request (`isOutdated`), its settings are left out, too. Returns the rest of
 * the answer if it is about this grid.
 */
function take({ host }: GridWidget, answer: unknown, isOutdated: boolean): JsonObject | undefined {
  const given = toObject(answer);
  const { swapGrid, ...own } = given;
  const { properties, context, ...selection } = own;
  const isOwn = isSameId(given.id, host.widgetId);
  host.updateWidget(isOwn ? (isOutdated ? selection : own) : given);
  return isOwn ? own : undefined;
}

/**
 * The page may be showing what users have written about the selected member, so tell it which one that is.
 */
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
