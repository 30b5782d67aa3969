import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { changeMembersOfWidget, findWidgetComponent } from "../../host/widgets.ts";
import { isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { widgetTypeOf } from "../state/readGridState.ts";
import type { GroupingLevel } from "../state/serverGrid.ts";
import { type CellMember, findCellMember, focusPathOf, memberSideOf } from "./cellMember.ts";

/** Drills into a member. If dashboards are linked to it, opens a menu with these instead. */
export function drillIntoMember(grid: GridWidget, cell: GridCell, { target }: MouseEvent): void {
  const { widgetId, widgetRecord } = grid.host;
  const member = findCellMember(grid, cell, memberSideOf(grid));
  if (!member.hostcode) return;
  const levels = sortByLevel(grid.state.widgetData.groupingLevels ?? []);
  if (openLinkMenu(grid, cell, member, levels, target as Element)) return;

  // End the entry of figures. Otherwise, the current rows would stay in their places.
  grid.figureEntry.endEntry();
  const { keyId, dimId, byType, collectionId } = toObject(
    widgetRecord.getPath("context.selectedFirstBy"),
  );
  changeMembersOfWidget({
    updatePathKeyId: keyId,
    updatePathDimId: dimId,
    updatePathByType: byType,
    sbtCollectionId: collectionId,
    hostCode: member.hostcode,
    memberDescription: member.memberDescription,
    focusPath: JSON.stringify(buildDrillPath(grid, cell, member, levels) ?? null),
    widgetId,
    widgetType: widgetRecord.get("type"),
  });
}

/** Returns a copy, because the original list belongs to the widget's record. */
function sortByLevel(levels: readonly GroupingLevel[]): readonly GroupingLevel[] {
  return levels.toSorted((one, other) => (one.drillOrder ?? 0) - (other.drillOrder ?? 0));
}

function indexOfFirstLevel(levels: readonly GroupingLevel[]): number {
  return Math.max(
    0,
    levels.findIndex(({ drillOrder }) => drillOrder === 1),
  );
}

function buildDrillPath(
  grid: GridWidget,
  cell: GridCell,
  { leaf }: CellMember,
  levels: readonly GroupingLevel[],
): readonly object[] | undefined {
  const path = focusPathOf(grid, cell, "row");
  const last = path?.at(-1);
  if (!path || !last) return path;
  const { def, line } = cell;
  const isCounted = !isMemberColumn(def.colId) && !(def.header.isMeasureFieldParam && leaf);
  if (widgetTypeOf(grid.host.widgetRecord) === "dimensionexception" && isCounted) {
    return path.with(-1, { ...last, row: line.row?.rowId, column: def.colId } as typeof last);
  }
  // There is nothing below the last level. If the member belongs to it, drill only into the level above.
  const isDeepest = indexOfFirstLevel(levels) + path.length >= levels.length;
  return isDeepest ? path.slice(0, -1) : path;
}

/**
 * Makes the host page open a menu with the dashboards that are linked to the member. Returns false if there
 * are none.
 */
function openLinkMenu(
  grid: GridWidget,
  cell: GridCell,
  { leaf = false }: CellMember,
  levels: readonly GroupingLevel[],
  element: Element,
): boolean {
  const { widgetId, widgetRecord } = grid.host;
  const content = toObject(widgetRecord.getPath("properties.widgetContent"));
  const hasLinks = toList(content.dashboardLinks).length > 0 && Boolean(content.showInDrillPath);
  if (!hasLinks || !(leaf || content.onlyDrillIntoDashboard)) return false;
  const first = indexOfFirstLevel(levels);
  const members = focusPathOf(grid, cell, memberSideOf(grid)) ?? [];
  const steps = members.map(({ hostCode }, index) => {
    const { byType, keyName, dimName, collectionId, cubeId } = levels[first + index] ?? {};
    const keyDim = { byType, keyName, dimensionName: dimName, collectionId, cubeId };
    return { hostCode: [hostCode], keyDim };
  });
  const path = [...steps, ...listBreadcrumbs(widgetRecord.get("filters"), steps)];
  const controller = findWidgetComponent(widgetId)?.getController?.();
  const corner = [element, "tl-bl?", false] as const;
  return controller?.spawnNavigationLinksDrillMenu?.(null, null, ...corner, path, leaf) === true;
}

interface LinkStep {
  readonly keyDim: { readonly keyName?: unknown; readonly dimensionName?: unknown };
}

/**
 * Returns the members into which the user has drilled before. Leaves out those whose dimension is already in
 * `steps`.
 */
function listBreadcrumbs(filters: unknown, steps: readonly LinkStep[]): readonly object[] {
  return toList<JsonObject>(filters)
    .filter(({ group }) => group === "breadcrumb")
    .map(({ members, keyName, dimName: dimensionName }) => ({
      hostCode: toList<JsonObject>(members).map(({ value }) => value),
      keyDim: { keyName, dimensionName },
    }))
    .filter(({ keyDim }) => !steps.some((step) => isSameKeyDimension(step.keyDim, keyDim)));
}

function isSameKeyDimension(one: LinkStep["keyDim"], other: LinkStep["keyDim"]): boolean {
  return one.keyName === other.keyName && one.dimensionName === other.dimensionName;
}
