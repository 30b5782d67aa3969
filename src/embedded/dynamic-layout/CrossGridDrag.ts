import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { DraggedCell, LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";
import { getElementScale, getPointerPosition } from "../../shared/ui/elementScale.ts";
import type { DropDetails, InvokeApi } from "../host/HostApi.ts";
import { isPageInMode } from "../host/page.ts";

/** A grid in the page. Its column width and row height are in pixels. */
interface GridArea {
  readonly view: HTMLElement;
  /** The tab group that contains the grid, if there is one. */
  readonly tabGroup: Element | null;
  readonly columnWidth: number;
  readonly rowHeight: number;
}

/**
 * Lets the user drag a cell from one grid of the page to another: the dashboard's grid, and those in tabs.
 * Over another grid, a ghost shows the size that the cell would have there. After the drop, the host page
 * moves the widget.
 */
export class CrossGridDrag {
  readonly #cell: DraggedCell;
  readonly #invokeApi: InvokeApi;
  readonly #areas: readonly GridArea[];
  readonly #ghost = document.createElement("div");
  readonly #isTabGroup: boolean;
  readonly #sourceTab: Element | null;

  constructor(cell: DraggedCell, configs: readonly BreakpointConfig[], invokeApi: InvokeApi) {
    this.#cell = cell;
    this.#invokeApi = invokeApi;
    this.#isTabGroup = cell.node.querySelector(".tab-widget") !== null;
    this.#sourceTab = cell.node.closest(".tabcontainer");
    this.#areas = findGrids(configs);
    this.#ghost.className = "dragger";
    this.#ghost.textContent = cell.entry.title ?? "";
    const [root] = this.#areas;
    root?.view.after(this.#ghost);
    // Show the lines of the dashboard's grid, because a cell from a tab can be dropped there.
    if (root && this.#sourceTab) invokeApi("setGridLines", true, root.view);
  }

  followPointer(event: MouseEvent): void {
    const [root, ...inTabs] = this.#areas;
    if (!root || this.#isTabGroup) return;
    const [x, y] = getPointerPosition(event, root.view);
    const target = inTabs.findLast(({ view }) => containsPoint(view.getBoundingClientRect(), x, y));
    for (const area of inTabs) this.#invokeApi("setGridLines", area === target, area.view);
    const isLeavingGrid = this.#entersOtherGrid(target);
    this.#showOrHideGhost(isLeavingGrid ? (target ?? root) : undefined);
    if (isLeavingGrid) this.#moveGhost(x, y);
  }

  /** Call when the user has dropped the cell. By now, the cell's own grid has moved it to a new position. */
  dropCell(change: LayoutChange): void {
    this.#showOrHideGhost(undefined);
    this.#ghost.remove();
    for (const { view } of this.#areas) this.#invokeApi("setGridLines", false, view);
    const { event, layoutItem } = change;
    // The host page has removed the widget during the drag.
    if (!layoutItem) return;
    const { grabOffset, entry } = this.#cell;
    const wrapper = findGridWrapperAt(event);
    const from = this.#sourceTab;
    const to = wrapper?.closest(".tabcontainer") ?? null;
    const drop: DropDetails = [change, layoutItem, event, wrapper, grabOffset.x, grabOffset.y];
    const canLeave = !this.#isTabGroup && (from || entry.canBePlacedInTabGroup);
    // The browser may cancel a drag, for example because of a second finger. The cell then stays in its grid.
    const isDropped = event.type === "pointerup";
    if (from === to || !canLeave || !isDropped) this.#invokeApi("updateWidgetLayout", change);
    else if (from && to) this.#invokeApi("fromTabToTab", from, to, ...drop);
    else if (from) this.#invokeApi("fromTabToDesktop", from, ...drop);
    else if (to) this.#invokeApi("fromDesktopToTab", to, ...drop);
  }

  /**
   * Whether a drop would move the cell to another grid. `target` is the grid in a tab under the pointer, if
   * any.
   */
  #entersOtherGrid(target: GridArea | undefined): boolean {
    if (this.#sourceTab) return target?.tabGroup !== this.#sourceTab.closest(".tab-widget");
    return target !== undefined && this.#cell.entry.canBePlacedInTabGroup === true;
  }

  #moveGhost(x: number, y: number): void {
    const container = this.#ghost.offsetParent ?? document.documentElement;
    const { left, top } = container.getBoundingClientRect();
    const scale = getElementScale(container);
    const { grabOffset } = this.#cell;
    this.#ghost.style.left = `${Math.trunc((x - left - grabOffset.x) / scale + container.scrollLeft)}px`;
    this.#ghost.style.top = `${Math.trunc((y - top - grabOffset.y) / scale + container.scrollTop)}px`;
  }

  /**
   * Shows the ghost in place of the cell, with the size for this grid. If there is no grid, shows the cell
   * again.
   */
  #showOrHideGhost(area: GridArea | undefined): void {
    const { node, item } = this.#cell;
    node.closest(".embedded-grid-layout")?.classList.toggle("is-left", area !== undefined);
    node.style.opacity = area ? "0" : "";
    this.#ghost.style.visibility = area ? "visible" : "hidden";
    if (!area) return;
    this.#ghost.style.width = `${item.w * area.columnWidth}px`;
    this.#ghost.style.height = `${item.h * area.rowHeight}px`;
  }
}

/** Returns all grids of the page: first the dashboard's own grid, and then those in tabs. */
function findGrids(configs: readonly BreakpointConfig[]): readonly GridArea[] {
  const isMobile = isPageInMode("previewMobileLayout");
  const config = configs.find(({ name }) => name === (isMobile ? "mobile" : "desktop"));
  // A grid in a tab only gets the configuration of the current breakpoint. If that has another name, use it
  // nevertheless.
  const { cols = 1, rowHeight = 1 } = config ?? configs[0] ?? {};
  return [...document.querySelectorAll(".dynamic-wrapper")].flatMap((wrapper) => {
    const view = wrapper.querySelector<HTMLElement>(".embedded-grid-layout-parent");
    if (!view) return [];
    const width = Math.trunc(view.getBoundingClientRect().width / getElementScale(view));
    const columnWidth = Math.ceil(width / cols);
    return { view, tabGroup: wrapper.closest(".tab-widget"), columnWidth, rowHeight };
  });
}

function containsPoint(
  { left, right, top, bottom, width }: DOMRect,
  x: number,
  y: number,
): boolean {
  // Grids in hidden tabs have no size.
  return width > 0 && x >= left && x <= right && y >= top && y <= bottom;
}

/** Finds the grid at this position, even if something covers it, such as the dragged cell. */
function findGridWrapperAt({ clientX, clientY }: MouseEvent): Element | undefined {
  const { clientWidth, clientHeight } = document.documentElement;
  const x = Math.min(Math.max(clientX, 1), clientWidth - 1);
  const y = Math.min(Math.max(clientY, 1), clientHeight - 1);
  return document.elementsFromPoint(x, y).find((element) => element.matches(".dynamic-wrapper"));
}
