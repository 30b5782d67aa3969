import { nearestPosition } from "../../src/shared/dashboard-grid/layout/geometry.ts";
import type { LayoutItem } from "../../src/shared/dashboard-grid/layout/layoutItems.ts";
import type { Dashboard } from "./Dashboard.ts";

/** A position on a grid, in columns and rows. Without a group, it is on the dashboard's own grid. */
export interface DropTarget {
  readonly groupId?: number;
  readonly tab?: number;
  readonly x: number;
  readonly y: number;
}

/**
 * Returns the position at which a cell was dropped. The last parameter is the distance from its top left
 * corner to the pointer.
 */
export function findDropTarget(
  { breakpointConfigs }: Dashboard,
  item: LayoutItem,
  { clientX, clientY }: MouseEvent,
  gridWrapper: Element | undefined,
  [grabX, grabY]: readonly [number, number],
): DropTarget {
  // If the cell was dropped outside all grids, it moves to the dashboard's own.
  const targetWrapper = gridWrapper ?? document.querySelector(".dynamic-wrapper");
  const grid = targetWrapper?.querySelector(".embedded-grid-layout")?.getBoundingClientRect();
  const { cols = 1, rowHeight = 1, margin, containerPadding } = breakpointConfigs[0] ?? {};
  const { left = 0, top = 0, width = cols } = grid ?? {};
  const corner = { left: clientX - grabX - left, top: clientY - grabY - top, width: 0, height: 0 };
  const position = nearestPosition(corner, item, {
    width,
    cols,
    rowHeight,
    maxRows: Number.POSITIVE_INFINITY,
    margin: [margin?.x ?? 0, margin?.y ?? 0],
    containerPadding: [containerPadding?.x ?? 0, containerPadding?.y ?? 0],
  });
  return { ...findTab(targetWrapper), ...position };
}

function findTab(wrapper: Element | null): Pick<DropTarget, "groupId" | "tab"> {
  const group = wrapper?.closest(".tab-widget");
  const panel = wrapper?.closest("[role=tabpanel]");
  if (!group || !panel?.parentElement) return {};
  const groupId = Number(group.id.replace("tab-widget-", ""));
  return { groupId, tab: [...panel.parentElement.children].indexOf(panel) };
}
