import { observeFields } from "../../../shared/core/observeFields.ts";
import type { MenuEntry, MenuItem } from "../../controls/ContextMenu.tsx";
import { makeDashboardOpenCheck } from "../../host/page.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import { saveColumnWidth } from "../columns/saveColumnWidth.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { buildCellMenuTarget, buildColumnMenuTarget, type MenuTarget } from "./MenuTarget.ts";
import { makeMenuItem } from "./menuItems.ts";
import { TotalsSwitches } from "./TotalsSwitches.ts";

interface OpenedMenu {
  readonly button: Element;
  /**
   * Returns the column or cell to which the menu belongs. Called again whenever the grid changes, because
   * this may replace the column or cell.
   */
  readonly findTarget: () => MenuTarget;
  /** Whether the dashboard in which the user opened the menu is still open. */
  readonly isDashboardOpen: () => boolean;
}

/** The open menu of a grid. It belongs to a column, a group of columns, or a cell. */
export class GridMenu {
  readonly #grid: GridWidget;
  readonly #totals: TotalsSwitches;
  opened: OpenedMenu | undefined = undefined;

  constructor(grid: GridWidget) {
    this.#grid = grid;
    this.#totals = new TotalsSwitches(grid);
    observeFields(this);
  }

  openForColumn(def: ColumnDef, button: Element): void {
    this.#open(button, () => buildColumnMenuTarget(this.#grid, def));
  }

  openForCell(cell: GridCell, button: Element): void {
    this.#open(button, () => buildCellMenuTarget(this.#grid, cell));
  }

  #open(button: Element, findTarget: OpenedMenu["findTarget"]): void {
    this.opened = { button, findTarget, isDashboardOpen: makeDashboardOpenCheck() };
    // Close a menu without items. It is invisible, but when the user starts to edit the dashboard, it would
    // get items and appear.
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
    const context = { grid: this.#grid, target, button: opened.button };
    const offered = target.items.flatMap((item): MenuEntry | [] =>
      item.name === "separator" ? "line" : (makeMenuItem(item, context) ?? []),
    );
    const { def, cell } = target;
    const hasWidth = !cell && !def.children;
    return removeExtraSeparators([
      ...offered,
      "line",
      ...(hasWidth ? [this.#makeResetWidthItem(def)] : []),
      "line",
      ...this.#totals.listMenuItems(target),
    ]);
  }

  /**
   * Performs the action of an item, and closes the menu. The menu of totals stays open, because the user may
   * want to switch several items.
   */
  runItem({ act }: MenuItem): void {
    if (!this.opened?.isDashboardOpen()) {
      this.close();
      return;
    }
    // The item may sort the rows. This has no visible effect before the entry of figures has ended.
    this.#grid.figureEntry.endEntry();
    if (this.target?.cell?.isTotal) {
      act?.();
      return;
    }
    this.close();
    // Wait until the menu has closed and returned the focus. If the item opens a dialog, this can then return
    // the focus to the same element.
    if (act) setTimeout(act);
  }

  #makeResetWidthItem(def: ColumnDef): MenuItem {
    const canReset = this.#grid.columns.hasUserWidth(def);
    return {
      text: getResourceText("RESET_TO_AUTO_WIDTH"),
      act: canReset ? () => saveColumnWidth(this.#grid, def, 0) : undefined,
    };
  }
}

/**
 * Removes separators that are beside each other or at an end. This happens if the items between them are not
 * offered to the user.
 */
function removeExtraSeparators(entries: readonly MenuEntry[]): readonly MenuEntry[] {
  const remaining = entries.filter(
    (entry, index) => entry !== "line" || entries[index - 1] !== "line",
  );
  return remaining.slice(
    remaining[0] === "line" ? 1 : 0,
    remaining.at(-1) === "line" ? -1 : undefined,
  );
}
