import { observeFields } from "../../../shared/core/observeFields.ts";
import type { MenuEntry, MenuItem } from "../../controls/ContextMenu.tsx";
import { watchDashboard } from "../../host/page.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import { saveWidth } from "../columns/saveWidth.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { aimAtCell, aimAtColumn, type MenuTarget } from "./MenuTarget.ts";
import { describeItem } from "./menuItems.ts";
import { TotalsSwitches } from "./TotalsSwitches.ts";

interface Opened {
  readonly beside: Element;
  /** Returns what the menu is about. Called again after each change of the grid. */
  readonly aim: () => MenuTarget;
  /** Whether the dashboard in which the menu was opened is still open. */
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
    this.#open(beside, () => aimAtColumn(this.#grid, def));
  }

  openForCell(place: GridPlace, beside: Element): void {
    this.#open(beside, () => aimAtCell(this.#grid, place));
  }

  #open(beside: Element, aim: Opened["aim"]): void {
    this.opened = { beside, aim, isOpen: watchDashboard() };
    // An empty menu is not visible. But it would appear as soon as the user switches to editing.
    if (this.entries.length === 0) this.close();
  }

  close(): void {
    this.opened = undefined;
  }

  get target(): MenuTarget | undefined {
    return this.opened?.aim();
  }

  get entries(): readonly MenuEntry[] {
    const { opened, target } = this;
    if (!opened || !target) return [];
    const call = { grid: this.#grid, target, beside: opened.beside };
    const offered = target.items.flatMap((item): MenuEntry | [] =>
      item.name === "separator" ? "line" : (describeItem(item, call) ?? []),
    );
    const { def, place } = target;
    const hasWidth = !place && !def.children;
    return tidyLines([
      ...offered,
      "line",
      ...(hasWidth ? [this.#describeReset(def)] : []),
      "line",
      ...this.#totals.listItems(target),
    ]);
  }

  /** Closes the menu, except for the menu of totals, in which the user may want to switch several. */
  choose({ act }: MenuItem): void {
    if (!this.opened?.isOpen()) {
      this.close();
      return;
    }
    // While the user enters figures, the rows stay in their places. That would hide the result.
    this.#grid.entering.leave();
    if (this.target?.place?.isTotal) {
      act?.();
      return;
    }
    this.close();
    // Wait until the menu has closed and returned the focus. A dialog that opens now will later return the
    // focus to the same element.
    if (act) setTimeout(act);
  }

  #describeReset(def: ColumnDef): MenuItem {
    const { columns } = this.#grid;
    const reset = () => {
      columns.resetWidth(def);
      saveWidth(this.#grid, def, 0);
    };
    return {
      text: getResourceText("RESET_TO_AUTO_WIDTH"),
      act: columns.hasUserWidth(def) ? reset : undefined,
    };
  }
}

/** Removes separators that have no items between them, because these items are not offered. */
function tidyLines(entries: readonly MenuEntry[]): readonly MenuEntry[] {
  const kept = entries.filter((entry, index) => entry !== "line" || entries[index - 1] !== "line");
  return kept.slice(kept[0] === "line" ? 1 : 0, kept.at(-1) === "line" ? -1 : undefined);
}
