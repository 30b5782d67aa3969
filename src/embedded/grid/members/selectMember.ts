import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { firePageEvent } from "../../host/events.ts";
import {
  makeFailureHandler,
  redirectToLoginOnAuthError,
  showServerValidationError,
} from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { answerIfDashboardOpen, getSid } from "../../host/page.ts";
import { buildServerAddress, request } from "../../host/request.ts";
import { findWidgetComponent } from "../../host/widgets.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { widgetTypeOf } from "../state/readGridState.ts";
import {
  type CellMember,
  findCellMember,
  findGroupingLevel,
  focusPathOf,
  memberSideOf,
} from "./cellMember.ts";

/**
 * Selects a member, or removes the selection if the member was already selected. Linked widgets then show
 * this member, too.
 */
export async function selectMember(grid: GridWidget, cell: GridCell): Promise<void> {
  const { host, selection, pendingChanges } = grid;
  const { changeCount } = pendingChanges;
  const side = memberSideOf(grid);
  const member = findCellMember(grid, cell, side);
  if (!member.hostcode || cell.isTotal || widgetTypeOf(host.widgetRecord) === "trend") return;
  const { line } = cell;
  const focusPath = focusPathOf(grid, cell, side);
  const revertSelection = selection.toggleSelection(side === "row" ? line : undefined, focusPath);
  const position = side === "row" ? line.topLevelLine.index : (member.focusIndex ?? 0);
  const body = {
    focusIndex: position + countRowsBefore(grid),
    focusPath,
    focusHostCode: member.hostcode,
    focusName: member.memberDescription ?? member.hostcode,
  };

  const component = findWidgetComponent(host.widgetId);
  component?.setLoading?.(true);
  selection.pendingRequests = [...selection.pendingRequests, body];
  const sid = getSid();
  const path = ["api", "dashboards", sid ?? "", "widgets", host.widgetId, "select-member"];
  try {
    const pendingAnswer = request(buildServerAddress(...path), { method: "POST", body });
    const answer = await answerIfDashboardOpen(pendingAnswer, sid);
    const turn = selection.pendingRequests.indexOf(body);
    // Ignore this answer if the one to a later selection has already arrived.
    if (answer === undefined || turn < 0) return;
    selection.pendingRequests = selection.pendingRequests.slice(turn + 1);
    const own = applyAnswer(grid, answer, pendingChanges.changeCount !== changeCount);
    if (side === "row") selection.updateFromAnswer(line, own?.selectedMember);
    reportSelectedMember(grid, member, body.focusName);
  } catch (failure) {
    revertSelection();
    makeFailureHandler([redirectToLoginOnAuthError, showServerValidationError])(failure);
  } finally {
    selection.pendingRequests = selection.pendingRequests.filter((other) => other !== body);
    component?.setLoading?.(false);
  }
}

/**
 * Returns the number of rows on the previous pages. Returns 0 if the grid has no pages, because the index of
 * a row then counts all rows before it.
 */
function countRowsBefore({ state }: GridWidget): number {
  const { pageSize, currentPage } = state.gridData.pageData ?? {};
  if (state.viewFlags.infiniteGridScrolling || !pageSize || !currentPage) return 0;
  return pageSize * (currentPage - 1);
}

/**
 * Passes an answer to the host page. Leaves out the rows of this grid, which would replace rows that the user
 * has expanded. If the grid has changed since the request (`isOutdated`), also leaves out its settings.
 * Returns undefined if the answer is about another widget.
 */
function applyAnswer(
  { host }: GridWidget,
  answer: unknown,
  isOutdated: boolean,
): JsonObject | undefined {
  const answerFields = toObject(answer);
  const { swapGrid, ...own } = answerFields;
  const { properties, context, ...selection } = own;
  const isOwn = isSameId(answerFields.id, host.widgetId);
  host.updateWidget(isOwn ? (isOutdated ? selection : own) : answerFields);
  return isOwn ? own : undefined;
}

/**
 * Tells the host page which member is selected, because it may be showing what users have written about this
 * member.
 */
function reportSelectedMember(
  grid: GridWidget,
  member: CellMember,
  memberDisplayText: string,
): void {
  const { keyId, dimId, displayText } = findGroupingLevel(grid, member.groupBy) ?? {};
  if (!(Number(keyId ?? -1) >= 0)) return;
  firePageEvent("updateKManMemberInfo", {
    infoType: "member",
    hostCode: member.hostcode,
    dimId,
    keyId,
    memberDisplayText,
    dimDisplayText: displayText,
  });
}
