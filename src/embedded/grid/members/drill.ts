import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { componentOf, updateWidgetContext } from "../../host/widgets.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { typeOf } from "../state/readGridState.ts";
import type { SelectedBy } from "../state/swapGrid.ts";
import { type CellMember, focusPathOf, memberOf, sideOf } from "./cellMember.ts";

/** Shows what is below a member, in the same widget or in a dashboard that is linked to it. */
export function drillFrom(grid: GridWidget, place: GridPlace, { target }: MouseEvent): void {
  const { widgetId, widgetRecord } = grid.host;
  const member = memberOf(grid, place, sideOf(grid));
  if (!member.hostcode) return;
  const selectedBys = sortByLevel(grid.state.widgetData.selectedBys ?? []);
  if (offersLinks(grid, place, member, selectedBys, target as Element)) return;

  // Those on show are not to stay where others come.
  grid.entering.leave();
  const { keyId, dimId, byType, collectionId } = toObject(
    widgetRecord.getPath("context.selectedFirstBy"),
  );
  updateWidgetContext({
    updatePathKeyId: keyId,
    updatePathDimId: dimId,
    updatePathByType: byType,
    sbtCollectionId: collectionId,
    hostCode: member.hostcode,
    memberDescription: member.memberDescription,
    focusPath: JSON.stringify(describePath(grid, place, member, selectedBys) ?? null),
    widgetId,
    widgetType: widgetRecord.get("type"),
  });
}

/** The record's own list stays in its order. */
function sortByLevel(selectedBys: readonly SelectedBy[]): readonly SelectedBy[] {
  return selectedBys.toSorted((one, other) => (one.drillOrder ?? 0) - (other.drillOrder ?? 0));
}

function placeOfFirst(selectedBys: readonly SelectedBy[]): number {
  return Math.max(
    0,
    selectedBys.findIndex(({ drillOrder }) => drillOrder === 1),
  );
}

function describePath(
  grid: GridWidget,
  place: GridPlace,
  { leaf }: CellMember,
  selectedBys: readonly SelectedBy[],
): readonly object[] | undefined {
  const path = focusPathOf(grid, place, "row");
  const last = path?.at(-1);
  if (!path || !last) return path;
  const { def, line } = place;
  const isCounted = !isMemberColumn(def.colId) && !(def.header.isMeasureFieldParam && leaf);
  if (typeOf(grid.host.widgetRecord) === "dimensionexception" && isCounted) {
    return path.with(-1, { ...last, row: line.row?.rowId, column: def.colId } as typeof last);
  }
  // Below the last level there is nothing.
  const isDeepest = placeOfFirst(selectedBys) + path.length >= selectedBys.length;
  return isDeepest ? path.slice(0, -1) : path;
}

/** Tells whether the page shows the dashboards that are linked to the member. */
function offersLinks(
  grid: GridWidget,
  place: GridPlace,
  { leaf = false }: CellMember,
  selectedBys: readonly SelectedBy[],
  beside: Element,
): boolean {
  const { widgetId, widgetRecord } = grid.host;
  const content = toObject(widgetRecord.getPath("properties.widgetContent"));
  const hasLinks = toList(content.dashboardLinks).length > 0 && Boolean(content.showInDrillPath);
  if (!hasLinks || !(leaf || content.onlyDrillIntoDashboard)) return false;
  const first = placeOfFirst(selectedBys);
  const members = focusPathOf(grid, place, sideOf(grid)) ?? [];
  const steps = members.map(({ hostCode }, index) => {
    const { byType, keyName, dimName, collectionId, cubeId } = selectedBys[first + index] ?? {};
    const keyDim = { byType, keyName, dimensionName: dimName, collectionId, cubeId };
    return { hostCode: [hostCode], keyDim };
  });
  const path = [...steps, ...listBreadcrumbs(widgetRecord.get("filters"), steps)];
  const controller = componentOf(widgetId)?.getController?.();
  const corner = [beside, "tl-bl?", false] as const;
  return controller?.spawnNavigationLinksDrillMenu?.(null, null, ...corner, path, leaf) === true;
}

interface LinkStep {
  readonly keyDim: { readonly keyName?: unknown; readonly dimensionName?: unknown };
}

/** What was drilled into on the way to the grid. */
function listBreadcrumbs(filters: unknown, steps: readonly LinkStep[]): readonly object[] {
  return toList<JsonObject>(filters)
    .filter(({ group }) => group === "breadcrumb")
    .map(({ members, keyName, dimName: dimensionName }) => ({
      hostCode: toList<JsonObject>(members).map(({ value }) => value),
      keyDim: { keyName, dimensionName },
    }))
    .filter(({ keyDim }) => !steps.some((step) => isSameKeyDim(step.keyDim, keyDim)));
}

function isSameKeyDim(one: LinkStep["keyDim"], other: LinkStep["keyDim"]): boolean {
  return one.keyName === other.keyName && one.dimensionName === other.dimensionName;
}
