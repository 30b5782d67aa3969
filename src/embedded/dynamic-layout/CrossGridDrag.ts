import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { DraggedCell, LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";
import { findPointer, scaleOf } from "../../shared/ui/scaleOf.ts";
import type { Drop, InvokeApi } from "../host/HostApi.ts";
import { isInMode } from "../host/page.ts";

/** A grid of the page, and how large a column and a row of it are. */
interface GridArea {
  readonly view: HTMLElement;
  /** The tab group in which it lies, if it does. */
  readonly tabGroup: Element | null;
  readonly columnWidth: number;
  readonly rowHeight: number;
}

/**
 * A cell that is dragged over the grids of the page: that of the dashboard, and those in tabs. The
 * grid that it comes from moves it within itself; over another one, a ghost shows what it would be
 * there. The page is told where it was dropped, and moves the widget.
 */
export class CrossGridDrag {
  readonly #cell: DraggedCell;
  readonly #invokeApi: InvokeApi;
  readonly #areas: readonly GridArea[];
  readonly #ghost = document.createElement("div");
  readonly #isTabGroup: boolean;
  readonly #from: Element | null;

  constructor(cell: DraggedCell, configs: readonly BreakpointConfig[], invokeApi: InvokeApi) {
    this.#cell = cell;
    this.#invokeApi = invokeApi;
    this.#isTabGroup = cell.node.querySelector(".tab-widget") !== null;
    this.#from = cell.node.closest(".tabcontainer");
    this.#areas = findGrids(configs);
    this.#ghost.className = "dragger";
    this.#ghost.textContent = cell.entry.title ?? "";
    const [root] = this.#areas;
    root?.view.after(this.#ghost);
    // Out of a tab, it may land there.
    if (root && this.#from) invokeApi("setGridLines", true, root.view);
  }

  follow(event: MouseEvent): void {
    const [root, ...inTabs] = this.#areas;
    if (!root || this.#isTabGroup) return;
    const [x, y] = findPointer(event, root.view);
    const under = inTabs.findLast(({ view }) => contains(view.getBoundingClientRect(), x, y));
    for (const area of inTabs) this.#invokeApi("setGridLines", area === under, area.view);
    const leaves = this.#leavesFor(under);
    this.#showGhost(leaves ? (under ?? root) : undefined);
    if (leaves) this.#placeGhost(x, y);
  }

  /** The cell was let go. Its own grid has given it a place already. */
  finish(change: LayoutChange): void {
    this.#showGhost(undefined);
    this.#ghost.remove();
    for (const { view } of this.#areas) this.#invokeApi("setGridLines", false, view);
    const { event, layoutItem } = change;
    // The page has taken the widget off meanwhile.
    if (!layoutItem) return;
    const { grab, entry } = this.#cell;
    const wrapper = wrapperAt(event);
    const from = this.#from;
    const to = wrapper?.closest(".tabcontainer") ?? null;
    const drop: Drop = [change, layoutItem, event, wrapper, grab.x, grab.y];
    const canLeave = !this.#isTabGroup && (from || entry.canBePlacedInTabGroup);
    // Taken out of the hand, such as for a second finger, it stays where it was.
    const isDropped = event.type === "pointerup";
    if (from === to || !canLeave || !isDropped) this.#invokeApi("updateWidgetLayout", change);
    else if (from && to) this.#invokeApi("fromTabToTab", from, to, ...drop);
    else if (from) this.#invokeApi("fromTabToDesktop", from, ...drop);
    else if (to) this.#invokeApi("fromDesktopToTab", to, ...drop);
  }

  /** Whether it would leave its grid for the one under the pointer, or for the dashboard's own. */
  #leavesFor(under: GridArea | undefined): boolean {
    if (this.#from) return under?.tabGroup !== this.#from.closest(".tab-widget");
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

  /** In the place of the cell itself, and of the mark in its own grid. */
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

/** The dashboard's own grid is the first of the page. */
function findGrids(configs: readonly BreakpointConfig[]): readonly GridArea[] {
  const isMobile = isInMode("previewMobileLayout");
  const usual = configs.find(({ name }) => name === (isMobile ? "mobile" : "desktop"));
  // Grids in tabs know only the configuration in force.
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
  // Grids in tabs that are out of sight have no size.
  return width > 0 && x >= left && x <= right && y >= top && y <= bottom;
}

/** Through whatever lies over it, the dragged cell too. */
function wrapperAt({ clientX, clientY }: MouseEvent): Element | undefined {
  const { clientWidth, clientHeight } = document.documentElement;
  const x = Math.min(Math.max(clientX, 1), clientWidth - 1);
  const y = Math.min(Math.max(clientY, 1), clientHeight - 1);
  return document.elementsFromPoint(x, y).find((element) => element.matches(".dynamic-wrapper"));
}
