import { toObject } from "../../../shared/core/json.ts";
import { tellPage } from "../../host/events.ts";
import { handleRequestError, redirectToLoginOnAuthError } from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { getSid } from "../../host/page.ts";
import { addressOf, request } from "../../host/request.ts";
import { componentOf } from "../../host/widgets.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { typeOf } from "../state/readGridState.ts";
import { type CellMember, findSelectedBy, focusPathOf, memberOf, sideOf } from "./cellMember.ts";

/** The widgets that are linked to this one follow. Who selects a member again ends that. */
export async function selectMember(grid: GridWidget, place: GridPlace): Promise<void> {
  const { host, chosen: chosenBefore } = grid;
  const side = sideOf(grid);
  const member = memberOf(grid, place, side);
  if (!member.hostcode || place.isTotal || typeOf(host.widgetRecord) === "trend") return;
  const { line } = place;
  if (side === "row") grid.select(grid.selected === line ? undefined : line);
  const { chosen } = grid;
  const focusPath = focusPathOf(grid, place, side);
  const position = side === "row" ? line.top.index : (member.focusIndex ?? 0);
  const body = {
    focusIndex: position + countRowsBefore(grid),
    focusPath,
    focusHostCode: member.hostcode,
    focusName: member.memberDescription ?? member.hostcode,
  };
  const pathBefore = host.widgetRecord.get("selectedPath");
  if (focusPath) host.widgetRecord.set("selectedPath", focusPath);

  const component = componentOf(host.widgetId);
  component?.setLoading?.(true);
  const sid = getSid();
  try {
    const address = addressOf(
      "api",
      "dashboards",
      sid ?? "",
      "widgets",
      host.widgetId,
      "select-member",
    );
    const answer = await request(address, { method: "POST", body });
    // Widgets of other dashboards have the same ids.
    if (sid !== getSid()) return;
    take(grid, answer);
    tellKnowledge(grid, member, body.focusName);
  } catch (failure) {
    // Meanwhile another one may have been selected.
    if (grid.chosen === chosen) {
      grid.chosen = chosenBefore;
      host.widgetRecord.set("selectedPath", pathBefore);
    }
    handleRequestError([redirectToLoginOnAuthError])(failure);
  } finally {
    component?.setLoading?.(false);
  }
}

/** On the pages before this one. Without pages, a row knows its place among all. */
function countRowsBefore({ state }: GridWidget): number {
  const { pageSize, currentPage } = state.gridData.pageData ?? {};
  if (state.gridView.infiniteGridScrolling || !pageSize || !currentPage) return 0;
  return pageSize * (currentPage - 1);
}

/** The rows of this grid are there already, some of them opened. */
function take({ host }: GridWidget, answer: unknown): void {
  const { swapGrid, ...others } = toObject(answer);
  const isOwn = isSameId(others.id, host.widgetId);
  host.updateWidget(isOwn || swapGrid === undefined ? others : { ...others, swapGrid });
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
