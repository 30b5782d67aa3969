import { makeAutoObservable, observableRef } from "mobx";
import type { MenuItem } from "../../controls/ContextMenu.tsx";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { changeGrid } from "../changeGrid.ts";
import { type ColumnDef, listColumns } from "../columns/ColumnDef.ts";
import type { GridWidget } from "../GridWidget.ts";
import { isSwapped } from "../state/readGridState.ts";
import type { MenuTarget } from "./MenuTarget.ts";

/** Names of the widget's properties. */
type Flag =
  | "hideGridAverages"
  | "hideGridSecondaryAverages"
  | "hideGridCheckedTotals"
  | "hideGridTotals"
  | "hideGridSecondaryTotals";

interface Wish {
  readonly isHidden: boolean;
}

type Switch = readonly [label: keyof EmbeddedTexts, flag: Flag];

interface Sums {
  readonly averages: Switch;
  readonly totals: Switch;
}

const PRIMARY: Sums = {
  averages: ["IDS_SHOW_AVERAGES", "hideGridAverages"],
  totals: ["IDS_SHOW_TOTALS", "hideGridTotals"],
};
const SECONDARY: Sums = {
  averages: ["IDS_SHOW_SECONDARY_AVERAGES", "hideGridSecondaryAverages"],
  totals: ["IDS_SHOW_SECONDARY_TOTALS", "hideGridSecondaryTotals"],
};
const CHECKED: Switch = ["IDS_SHOW_SUB_TOTALS", "hideGridCheckedTotals"];

/** Which sums of a grid are on show. */
export class TotalsSwitches {
  readonly #grid: GridWidget;
  /** What the server has not answered yet. */
  wishes: ReadonlyMap<Flag, Wish> = new Map();

  constructor(grid: GridWidget) {
    this.#grid = grid;
    makeAutoObservable(this, { wishes: observableRef }, { autoBind: true });
  }

  /** Nothing for menus that have nothing to do with sums. */
  listItems({ place, header, def }: MenuTarget): readonly MenuItem[] {
    const isSecondary = header.headerSubType === "secondaryTotalData";
    const isOfSums = place ? place.isTotal : isSecondary || header.headerSubType === "totalData";
    const isOfMembers = !place && (def.colId === "member" || def.colId === "member_1");
    if (isOfSums) return this.#describe(!place || isSecondary ? this.#ofRows : this.#ofColumns);
    return isOfMembers ? this.#listLost() : [];
  }

  /** They stand in columns. A grid that is turned over names both the other way round. */
  get #ofRows(): Sums {
    return isSwapped(this.#grid.host.widgetRecord) ? PRIMARY : SECONDARY;
  }

  /** They stand in rows. */
  get #ofColumns(): Sums {
    return this.#ofRows === PRIMARY ? SECONDARY : PRIMARY;
  }

  /** Where none is left, there is no menu of theirs to bring them back. */
  #listLost(): readonly MenuItem[] {
    const { columns, listTotals } = this.#grid;
    const isSum = ({ header }: ColumnDef) => /totalData$/i.test(header.headerSubType ?? "");
    const isHidden = ({ averages, totals }: Sums) =>
      [averages, totals].some(([, flag]) => this.#isHidden(flag));
    const areRowsLost = listTotals("").length === 0 && isHidden(this.#ofColumns);
    const areColumnsLost = !listColumns(columns.defs).some(isSum) && isHidden(this.#ofRows);
    return [
      ...(areRowsLost ? this.#describe(this.#ofColumns) : []),
      ...(areColumnsLost ? this.#describe(this.#ofRows, !areRowsLost) : []),
    ];
  }

  #describe(sums: Sums, withChecked = true): readonly MenuItem[] {
    const { host, state } = this.#grid;
    const read = (name: string) => host.widgetRecord.getPath(`properties.${name}`);
    const hasChecked =
      read("rowsGroupedBySansDefault") !== "flatView" && !read("hideGridCheckedTotalsOption");
    const areFixed = sums === this.#ofColumns && state.gridView.displayAnyGridSummaryRow;
    const switches = [sums.averages, ...(hasChecked && withChecked ? [CHECKED] : []), sums.totals];
    return switches.map(([label, flag]) => ({
      text: getResourceText(label),
      isTicked: areFixed || !this.#isHidden(flag),
      act: areFixed ? undefined : () => void this.#toggle(flag),
    }));
  }

  #isHidden(flag: Flag): boolean {
    return this.wishes.get(flag)?.isHidden ?? this.#grid.state.gridView[flag];
  }

  /** Ticked at once, and as before if the server refuses. */
  async #toggle(flag: Flag): Promise<void> {
    const wish = { isHidden: !this.#isHidden(flag) };
    this.wishes = new Map(this.wishes).set(flag, wish);
    await changeGrid(this.#grid.host, { properties: JSON.stringify({ [flag]: wish.isHidden }) });
    if (this.wishes.get(flag) !== wish) return;
    this.wishes = new Map([...this.wishes].filter(([other]) => other !== flag));
  }
}
