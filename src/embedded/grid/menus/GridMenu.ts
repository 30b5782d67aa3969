import { observeFields } from "../../../shared/core/observeFields.ts";
import type { MenuEntry, MenuItem } from "../../controls/ContextMenu.tsx";
import { dashboardOpenCheck } from "../../host/page.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import { saveColumnWidth } from "../columns/saveColumnWidth.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { cellMenuTarget, columnMenuTarget, type MenuTarget } from "./MenuTarget.ts";
import { makeMenuItem } from "./menuItems.ts";
import { TotalsSwitches } from "./TotalsSwitches.ts";

interface Opened {
  readonly beside: Element;
  /** Returns the column or cell to which the menu belongs. Called again after each change of the grid. */
  readonly findTarget: () => MenuTarget;
  /** Whether the dashboard in which the user opened the menu is still open. */
  readonly isOpen: () => boolean;
}

/** The open menu of a grid. It belongs to a column, a group of columns, or a cell. */
export class GridMenu {
  readonly #grid: GridWidget;
  readonly #totals: TotalsSwitches;
  opened: Opened | undefined = undefined;

  constructor(grid: GridWidget) {
    this.#grid = grid;
    this.#totals = new TotalsSwitches(grid);
    observeFields(this);
  }

  openForColumn(def: ColumnDef, beside: Element): void {
    this.#open(beside, () => columnMenuTarget(this.#grid, def));
  }

  openForCell(place: GridCell, beside: Element): void {
    this.#open(beside, () => cellMenuTarget(this.#grid, place));
  }

  #open(beside: Element, findTarget: Opened["findTarget"]): void {
    this.opened = { beside, findTarget, isOpen: dashboardOpenCheck() };
    // An empty menu is invisible, but it would appear as soon as the user starts to edit the dashboard.
    if (this.entries.length === 0) this.close();
  }

  close(): void {
    this.opened = undefined;
  }

  get target(): MenuTarget | undefined {
    return this.opened?.findTarget();
  }

  get entries(): readonly MenuEntry[] {
    const { opened, target } = this;
    if (!opened || !target) return [];
    const call = { grid: this.#grid, target, beside: opened.beside };
    const offered = target.items.flatMap((item): MenuEntry | [] =>
      item.name === "separator" ? "line" : (makeMenuItem(item, call) ?? []),
    );
    const { def, place } = target;
    const hasWidth = !place && !def.children;
    return tidySeparators([
      ...offered,
      "line",
      ...(hasWidth ? [this.#makeResetItem(def)] : []),
      "line",
      ...this.#totals.listItems(target),
    ]);
  }

  /**
   * Performs the action of an item, and closes the menu. The menu of totals stays open, because the user may
   * want to switch several items.
   */
  choose({ act }: MenuItem): void {
    if (!this.opened?.isOpen()) {
      this.close();
      return;
    }
    // While the user enters figures, the rows stay in their places. An item that sorts them would have no
    // visible effect.
    this.#grid.figureEntry.endEntry();
    if (this.target?.place?.isTotal) {
      act?.();
      return;
    }
    this.close();
    // Wait until the menu has closed and returned the focus. If the item opens a dialog, this can then return
    // the focus to the same element.
    if (act) setTimeout(act);
  }

  #makeResetItem(def: ColumnDef): MenuItem {
    const { columns } = this.#grid;
    const reset = () => {
      columns.resetWidth(def);
      saveColumnWidth(this.#grid, def, 0);
    };
    return {
      text: getResourceText("RESET_TO_AUTO_WIDTH"),
      act: columns.hasUserWidth(def) ? reset : undefined,
    };
  }
}

/** Removes separators that have no items between them, because some items are not offered to the user. */
function tidySeparators(entries: readonly MenuEntry[]): readonly MenuEntry[] {
  const kept = entries.filter((entry, index) => entry !== "line" || entries[index - 1] !== "line");
  return kept.slice(kept[0] === "line" ? 1 : 0, kept.at(-1) === "line" ? -1 : undefined);
}
