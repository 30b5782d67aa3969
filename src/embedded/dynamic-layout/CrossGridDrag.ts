import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { DraggedCell, LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";
import { getPointerPosition, scaleOf } from "../../shared/ui/scaleOf.ts";
import type { Drop, InvokeApi } from "../host/HostApi.ts";
import { isInMode } from "../host/page.ts";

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

  follow(event: MouseEvent): void {
    const [root, ...inTabs] = this.#areas;
    if (!root || this.#isTabGroup) return;
    const [x, y] = getPointerPosition(event, root.view);
    const under = inTabs.findLast(({ view }) => contains(view.getBoundingClientRect(), x, y));
    for (const area of inTabs) this.#invokeApi("setGridLines", area === under, area.view);
    const leaves = this.#entersOtherGrid(under);
    this.#showGhost(leaves ? (under ?? root) : undefined);
    if (leaves) this.#placeGhost(x, y);
  }

  /** Call when the user has dropped the cell. By now, the cell's own grid has moved it to a new position. */
  finish(change: LayoutChange): void {
    this.#showGhost(undefined);
    this.#ghost.remove();
    for (const { view } of this.#areas) this.#invokeApi("setGridLines", false, view);
    const { event, layoutItem } = change;
    // The host page has removed the widget during the drag.
    if (!layoutItem) return;
    const { grab, entry } = this.#cell;
    const wrapper = wrapperAt(event);
    const from = this.#sourceTab;
    const to = wrapper?.closest(".tabcontainer") ?? null;
    const drop: Drop = [change, layoutItem, event, wrapper, grab.x, grab.y];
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
  #entersOtherGrid(under: GridArea | undefined): boolean {
    if (this.#sourceTab) return under?.tabGroup !== this.#sourceTab.closest(".tab-widget");
    return under !== undefined && this.#cell.entry.canBePlacedInTabGroup === true;
  }

  #placeGhost(x: number, y: number): void {
    const room = this.#ghost.offsetParent ?? document.documentElement;
    const { left, top } = room.getBoundingClientRect();
    const scale = scaleOf(room);
    const { grab } = this.#cell;
    this.#ghost.style.left = `${Math.trunc((x - left - grab.x) / scale + room.scrollLeft)}px`;
    this.#ghost.style.top = `${Math.trunc((y - top - grab.y) / scale + room.scrollTop)}px`;
  }

  /**
   * Shows the ghost in place of the cell, with the size for this grid. If there is no grid, shows the cell
   * again.
   */
  #showGhost(area: GridArea | undefined): void {
    const { node, item } = this.#cell;
    node.closest(".embedded-grid-layout")?.classList.toggle("is-left", area !== undefined);
    node.style.opacity = area ? "0" : "";
    this.#ghost.style.visibility = area ? "visible" : "hidden";
    if (!area) return;
    this.#ghost.style.width = `${item.w * area.columnWidth}px`;
    this.#ghost.style.height = `${item.h * area.rowHeight}px`;
  }
}

/** Finds all grids of the page. The dashboard's own is the first one. */
function findGrids(configs: readonly BreakpointConfig[]): readonly GridArea[] {
  const isMobile = isInMode("previewMobileLayout");
  const usual = configs.find(({ name }) => name === (isMobile ? "mobile" : "desktop"));
  // A grid in a tab only gets the configuration of the current breakpoint, which may be another one.
  const { cols = 1, rowHeight = 1 } = usual ?? configs[0] ?? {};
  return [...document.querySelectorAll(".dynamic-wrapper")].flatMap((wrapper) => {
    const view = wrapper.querySelector<HTMLElement>(".embedded-grid-layout-parent");
    if (!view) return [];
    const width = Math.trunc(view.getBoundingClientRect().width / scaleOf(view));
    const columnWidth = Math.ceil(width / cols);
    return { view, tabGroup: wrapper.closest(".tab-widget"), columnWidth, rowHeight };
  });
}

function contains({ left, right, top, bottom, width }: DOMRect, x: number, y: number): boolean {
  // Grids in hidden tabs have no size.
  return width > 0 && x >= left && x <= right && y >= top && y <= bottom;
}

/** Finds the grid at this position, even if something covers it, such as the dragged cell. */
function wrapperAt({ clientX, clientY }: MouseEvent): Element | undefined {
  const { clientWidth, clientHeight } = document.documentElement;
  const x = Math.min(Math.max(clientX, 1), clientWidth - 1);
  const y = Math.min(Math.max(clientY, 1), clientHeight - 1);
  return document.elementsFromPoint(x, y).find((element) => element.matches(".dynamic-wrapper"));
}
