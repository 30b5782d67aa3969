import { getElementScale, getPointerPosition } from "../../../shared/ui/elementScale.ts";
import type { DraggedElement } from "../../../shared/ui/input/dragWithPointer.ts";
import { canMove, type FolderPath, type ItemPath } from "./tree.ts";

const SCROLL_EVERY_MS = 30;
const SCROLL_STEP_PX = 12;
/**
 * The list scrolls when the pointer is this close to its upper or lower edge. With a larger distance, the
 * user could hardly drop items on the first folder.
 */
const MARGIN_PX = 30;

interface DragOptions {
  readonly paths: readonly ItemPath[];
  /** The scrolling element with the folders. Each folder has its path in `data-folder`. */
  readonly list: HTMLElement;
  readonly onDrop: (destination: FolderPath) => void;
}

/** The items and folders that the user is dragging to another folder. */
export class DraggedNodes implements DraggedElement {
  readonly #options: DragOptions;
  readonly #label = document.createElement("div");
  readonly #end = new AbortController();
  readonly #timer: ReturnType<typeof setInterval>;
  #target: HTMLElement | undefined;
  #y: number | undefined;

  constructor(parts: DragOptions) {
    const { paths } = parts;
    this.#options = parts;
    this.#label.className = "held-nodes";
    this.#label.textContent = [paths[0]?.at(-1), paths.length > 1 && `+${paths.length - 1}`]
      .filter(Boolean)
      .join(" ");
    this.#timer = setInterval(() => this.#scrollAtEdge(), SCROLL_EVERY_MS);
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  followPointer(event: MouseEvent): void {
    const { list } = this.#options;
    list.after(this.#label);
    const { left = 0, top = 0 } = this.#label.offsetParent?.getBoundingClientRect() ?? {};
    const scale = getElementScale(list);
    const [x, y] = getPointerPosition(event, list);
    this.#label.style.translate = `${(x - left) / scale}px ${(y - top) / scale}px`;
    this.#y = y;
    this.#highlight(this.#findFolderAt(event.clientX, event.clientY));
  }

  drop(): void {
    const path = this.#target?.dataset.folder;
    this.putBack();
    if (path === undefined) return;
    // Focus the list, because the focused item may disappear from it.
    this.#options.list.focus();
    this.#options.onDrop(path.split("/"));
  }

  putBack(): void {
    clearInterval(this.#timer);
    this.#highlight(undefined);
    this.#label.remove();
    this.#end.abort();
  }

  #findFolderAt(x: number, y: number): HTMLElement | undefined {
    const { list, paths } = this.#options;
    const under = document.elementFromPoint(x, y)?.closest<HTMLElement>("[data-folder]");
    const folder = under?.dataset.folder?.split("/");
    if (!under || !folder || !list.contains(under)) return undefined;
    return paths.every((path) => canMove(path, folder)) ? under : undefined;
  }

  #highlight(target: HTMLElement | undefined): void {
    delete this.#target?.dataset.drag;
    this.#target = target;
    if (target) target.dataset.drag = "over";
  }

  /**
   * Scrolls while the pointer is near an edge. `dragWithPointer` then calls `followPointer`, because the list fires a
   * scroll event.
   */
  #scrollAtEdge(): void {
    if (this.#y === undefined) return;
    const { list } = this.#options;
    const { top, bottom } = list.getBoundingClientRect();
    if (this.#y < top + MARGIN_PX) list.scrollTop -= SCROLL_STEP_PX;
    if (this.#y > bottom - MARGIN_PX) list.scrollTop += SCROLL_STEP_PX;
  }
}
