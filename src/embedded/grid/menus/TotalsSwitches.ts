import { makeAutoObservable, observableRef } from "mobx";
import type { MenuItem } from "../../controls/ContextMenu.tsx";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { changeGrid } from "../changeGrid.ts";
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
  listItems({ place, header }: MenuTarget): readonly MenuItem[] {
    const { headerSubType } = header;
    const isSecondary = headerSubType === "secondaryTotalData";
    if (place ? !place.isTotal : !isSecondary && headerSubType !== "totalData") return [];
    const { widgetRecord } = this.#grid.host;
    // Sums of rows stand in a column, unless the grid is turned over.
    const isOfRows = (!place || isSecondary) !== isSwapped(widgetRecord);
    const read = (name: string) => widgetRecord.getPath(`properties.${name}`);
    const hasSubtotals =
      read("rowsGroupedBySansDefault") !== "flatView" && !read("hideGridCheckedTotalsOption");
    return [
      isOfRows
        ? this.#describe("IDS_SHOW_SECONDARY_AVERAGES", "hideGridSecondaryAverages")
        : this.#describe("IDS_SHOW_AVERAGES", "hideGridAverages"),
      ...(hasSubtotals ? [this.#describe("IDS_SHOW_SUB_TOTALS", "hideGridCheckedTotals")] : []),
      isOfRows
        ? this.#describe("IDS_SHOW_SECONDARY_TOTALS", "hideGridSecondaryTotals")
        : this.#describe("IDS_SHOW_TOTALS", "hideGridTotals"),
    ];
  }

  #describe(label: keyof EmbeddedTexts, flag: Flag): MenuItem {
    return {
      text: getResourceText(label),
      isTicked: !this.#isHidden(flag),
      act: () => void this.#toggle(flag),
    };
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
