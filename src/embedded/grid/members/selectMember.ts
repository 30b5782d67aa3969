import { toObject } from "../../../shared/core/json.ts";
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
import type { GridLine } from "../rows/GridLine.ts";
import { typeOf } from "../state/readGridState.ts";
import {
  type CellMember,
  type FocusStep,
  findSelectedBy,
  focusPathOf,
  memberOf,
  sideOf,
} from "./cellMember.ts";

/** What was selected and then refused, each with what it had taken the place of. */
const refused = new WeakMap<object, unknown>();

/** Another one may have been selected meanwhile, or refused before. */
function withoutRefused<Selected>(selected: Selected): Selected {
  const key = Object(selected);
  return refused.has(key) ? withoutRefused(refused.get(key) as Selected) : selected;
}

/** Shows a member as selected before the server knows of it. Gives what takes that back. */
function mark(grid: GridWidget, line?: GridLine, path?: readonly FocusStep[]): () => void {
  const { widgetRecord } = grid.host;
  const before = { chosen: grid.chosen, path: widgetRecord.get("selectedPath") };
  if (line) grid.select(grid.selected?.key === line.key ? undefined : line);
  if (path) widgetRecord.set("selectedPath", path);
  const { chosen } = grid;
  return () => {
    if (line && chosen) refused.set(chosen, before.chosen);
    if (path) refused.set(path, before.path);
    grid.chosen = withoutRefused(grid.chosen);
    widgetRecord.set("selectedPath", withoutRefused(widgetRecord.get("selectedPath")));
  };
}

/** The widgets that are linked to this one follow. Who selects a member again ends that. */
export async function selectMember(grid: GridWidget, place: GridPlace): Promise<void> {
  const { host, wishes } = grid;
  const { changes } = wishes;
  const side = sideOf(grid);
  const member = memberOf(grid, place, side);
  if (!member.hostcode || place.isTotal || typeOf(host.widgetRecord) === "trend") return;
  const { line } = place;
  const focusPath = focusPathOf(grid, place, side);
  const takeBack = mark(grid, side === "row" ? line : undefined, focusPath);
  const position = side === "row" ? line.top.index : (member.focusIndex ?? 0);
  const body = {
    focusIndex: position + countRowsBefore(grid),
    focusPath,
    focusHostCode: member.hostcode,
    focusName: member.memberDescription ?? member.hostcode,
  };

  const component = componentOf(host.widgetId);
  component?.setLoading?.(true);
  grid.selecting = [...grid.selecting, body];
  const sid = getSid();
  const path = ["api", "dashboards", sid ?? "", "widgets", host.widgetId, "select-member"];
  try {
    const asked = request(addressOf(...path), { method: "POST", body });
    const answer = await forOpenDashboard(asked, sid);
    const turn = grid.selecting.indexOf(body);
    // A later selection that has been answered before holds.
    if (answer === undefined || turn < 0) return;
    grid.selecting = grid.selecting.slice(turn + 1);
    take(grid, answer, wishes.changes !== changes);
    tellKnowledge(grid, member, body.focusName);
  } catch (failure) {
    takeBack();
    handleRequestError([redirectToLoginOnAuthError, showServerValidationError])(failure);
  } finally {
    grid.selecting = grid.selecting.filter((other) => other !== body);
    component?.setLoading?.(false);
  }
}

/** On the pages before this one. Without pages, a row knows its place among all. */
function countRowsBefore({ state }: GridWidget): number {
  const { pageSize, currentPage } = state.gridData.pageData ?? {};
  if (state.gridView.infiniteGridScrolling || !pageSize || !currentPage) return 0;
  return pageSize * (currentPage - 1);
}

/** The rows of this grid are there already, some of them opened. Its user may have changed more of it since. */
function take({ host }: GridWidget, answer: unknown, isOutdated: boolean): void {
  const given = toObject(answer);
  const { swapGrid, ...own } = given;
  const { properties, context, ...selection } = own;
  const isOwn = isSameId(given.id, host.widgetId);
  host.updateWidget(isOwn ? (isOutdated ? selection : own) : given);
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
