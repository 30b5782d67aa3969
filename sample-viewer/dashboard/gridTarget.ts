import { nearestPlace } from "../../src/shared/dashboard-grid/layout/geometry.ts";
import type { LayoutItem } from "../../src/shared/dashboard-grid/layout/layoutItems.ts";
import type { Dashboard } from "./Dashboard.ts";

/** A place on one of the grids, in columns and rows. Without a group it is the dashboard's own. */
export interface GridTarget {
  readonly groupId?: number;
  readonly tab?: number;
  readonly x: number;
  readonly y: number;
}

/** Where a cell was dropped that is held at some distance from its top left corner. */
export function findTarget(
  { breakpointConfigs }: Dashboard,
  item: LayoutItem,
  { clientX, clientY }: MouseEvent,
  wrapper: Element | undefined,
  [grabX, grabY]: readonly [number, number],
): GridTarget {
  // Beside all grids, it goes to the dashboard's own.
  const around = wrapper ?? document.querySelector(".dynamic-wrapper");
  const grid = around?.querySelector(".embedded-grid-layout")?.getBoundingClientRect();
  const { cols = 1, rowHeight = 1, margin, containerPadding } = breakpointConfigs[0] ?? {};
  const { left = 0, top = 0, width = cols } = grid ?? {};
  const corner = { left: clientX - grabX - left, top: clientY - grabY - top, width: 0, height: 0 };
  const place = nearestPlace(corner, item, {
    width,
    cols,
    rowHeight,
    maxRows: Number.POSITIVE_INFINITY,
    margin: [margin?.x ?? 0, margin?.y ?? 0],
    containerPadding: [containerPadding?.x ?? 0, containerPadding?.y ?? 0],
  });
  return { ...tabOf(around), ...place };
}

function tabOf(wrapper: Element | null): Pick<GridTarget, "groupId" | "tab"> {
  const group = wrapper?.closest(".tab-widget");
  const panel = wrapper?.closest("[role=tabpanel]");
  if (!group || !panel?.parentElement) return {};
  const groupId = Number(group.id.replace("tab-widget-", ""));
  return { groupId, tab: [...panel.parentElement.children].indexOf(panel) };
}
