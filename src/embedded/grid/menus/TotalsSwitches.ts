import type { MenuItem } from "../../controls/ContextMenu.tsx";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { flattenColumns, isMemberColumn, isTotalsHeader } from "../columns/ColumnDef.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { TotalsFlag } from "../state/GridStateValue.ts";
import { hasMembersAsColumns } from "../state/readGridState.ts";
import type { MenuTarget } from "./MenuTarget.ts";

type Switch = readonly [label: keyof EmbeddedTexts, flag: TotalsFlag];

type Side = "columns" | "rows";

interface SideSwitches {
  readonly averages: Switch;
  readonly totals: Switch;
}

const PRIMARY: SideSwitches = {
  averages: ["IDS_SHOW_AVERAGES", "hideGridAverages"],
  totals: ["IDS_SHOW_TOTALS", "hideGridTotals"],
};
const SECONDARY: SideSwitches = {
  averages: ["IDS_SHOW_SECONDARY_AVERAGES", "hideGridSecondaryAverages"],
  totals: ["IDS_SHOW_SECONDARY_TOTALS", "hideGridSecondaryTotals"],
};
const CHECKED: Switch = ["IDS_SHOW_SUB_TOTALS", "hideGridCheckedTotals"];

/** The menu items that show or hide the totals and averages of a grid. */
export class TotalsSwitches {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /**
   * Returns the items for a menu. There are none, unless the menu belongs to totals or to the column with the
   * names of members.
   */
  listMenuItems({ cell, header, def }: MenuTarget): readonly MenuItem[] {
    const isSecondary = header.headerSubType === "secondaryTotalData";
    const isForSums = cell ? cell.isTotal : isTotalsHeader(header);
    const isOfMembers = !cell && isMemberColumn(def.colId);
    if (isForSums) return this.#makeMenuItems(!cell || isSecondary ? "columns" : "rows");
    return isOfMembers ? this.#listItemsForHiddenTotals() : [];
  }

  /**
   * The switches for totals in columns and in rows. If the user has swapped rows and columns, the server's
   * flags for them are swapped, too.
   */
  get #switchesBySide(): Readonly<Record<Side, SideSwitches>> {
    return hasMembersAsColumns(this.#grid.host.widgetRecord)
      ? { columns: PRIMARY, rows: SECONDARY }
      : { columns: SECONDARY, rows: PRIMARY };
  }

  /**
   * Returns the items that show hidden totals again. They are in the menu of the member column, because
   * hidden totals have no menu.
   */
  #listItemsForHiddenTotals(): readonly MenuItem[] {
    const { columns, listTotals } = this.#grid;
    const isHidden = ({ averages, totals }: SideSwitches) =>
      [averages, totals].some(([, flag]) => this.#areTotalsHidden(flag));
    const areRowTotalsHidden = listTotals().length === 0 && isHidden(this.#switchesBySide.rows);
    const hasSums = flattenColumns(columns.defs).some(({ header }) => isTotalsHeader(header));
    const areColumnTotalsHidden = !hasSums && isHidden(this.#switchesBySide.columns);
    return [
      ...(areRowTotalsHidden ? this.#makeMenuItems("rows") : []),
      ...(areColumnTotalsHidden ? this.#makeMenuItems("columns", !areRowTotalsHidden) : []),
    ];
  }

  #makeMenuItems(side: Side, withCheckedTotals = true): readonly MenuItem[] {
    const { host, state } = this.#grid;
    const read = (name: string) => host.widgetRecord.getPath(`properties.${name}`);
    const hasChecked =
      read("rowsGroupedBySansDefault") !== "flatView" && !read("hideGridCheckedTotalsOption");
    const areAlwaysShown = side === "rows" && state.viewFlags.displayAnyGridSummaryRow;
    const { averages, totals } = this.#switchesBySide[side];
    const switches = [averages, ...(hasChecked && withCheckedTotals ? [CHECKED] : []), totals];
    return switches.map(([label, flag]) => ({
      text: getResourceText(label),
      isTicked: areAlwaysShown || !this.#areTotalsHidden(flag),
      act: areAlwaysShown
        ? undefined
        : () => void this.#grid.setTotalsHidden(flag, !this.#areTotalsHidden(flag)),
    }));
  }

  /** Whether the user has hidden these totals, even if the server has not answered this change yet. */
  #areTotalsHidden(flag: TotalsFlag): boolean {
    return this.#grid.pendingChanges.areTotalsHidden(flag) ?? this.#grid.state.viewFlags[flag];
  }
}
