import { makeAutoObservable } from "mobx";
import type { JsonObject } from "../../shared/core/json.ts";
import { Tied } from "../../shared/core/Tied.ts";
import { type ColumnOrder, placeColumns } from "../../shared/data-grid/columns/placeColumns.ts";
import { type GridData, readExpansion, readGridData } from "../../shared/data-grid/gridData.ts";
import { collapseRows, expandRows, isExpanded } from "../../shared/data-grid/rows/expandRows.ts";
import { decodePath, type MemberPath } from "../../shared/data-grid/rows/paths.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { ExpandedPaths } from "./ExpandedPaths.ts";
import type { GridRequests } from "./GridRequests.ts";

/** The server's grid, with the rows that were expanded and collapsed since it came. */
export class RowExpansion {
  readonly #widget: Widget;
  readonly #requests: GridRequests;
  readonly #expanded: ExpandedPaths;
  readonly #changed = new Tied<GridData>(() => this.given);

  constructor(widget: Widget, host: WidgetHost, requests: GridRequests) {
    this.#widget = widget;
    this.#requests = requests;
    this.#expanded = new ExpandedPaths(widget, host);
    makeAutoObservable(this);
  }

  /** The grid as the server sent it. */
  get given(): JsonObject | undefined {
    return this.#widget.swapGrid ?? this.#widget.grid;
  }

  get gridData(): GridData {
    if (this.#changed.value) return this.#changed.value;
    const data = readGridData(this.given ?? {});
    const { columns, expansionColumns, expandedPaths } = data;
    if (expansionColumns.length === 0) return data;
    const path = decodePath(expandedPaths.at(-1));
    return { ...data, columns: placeColumns(columns, expansionColumns, this.#columnOrder, path) };
  }

  /**
   * Shows the rows below these members, which the server sends without the rest of the grid. False
   * if it did not answer.
   */
  async requestExpansion(paths: readonly MemberPath[]): Promise<boolean> {
    const { expandedGrid: before } = this.#widget;
    const isAnswered = await this.#requests.ask({
      fields: {
        isExpansion: true,
        fullWidgetRefresh: false,
        widgets: this.#expanded.describeAlone(this.#expanded.selectNew(paths)),
      },
      merge: { keepExpansions: true },
    });
    if (!isAnswered) return false;
    const { expandedGrid } = this.#widget;
    if (expandedGrid && expandedGrid !== before) this.expandGrid(expandedGrid);
    // The arrow of a row that did not open is to ask again.
    this.#expanded.add(paths.filter((path) => isExpanded(this.gridData, path)));
    return true;
  }

  /** Puts rows that the server sent for expanded members into the grid. */
  expandGrid(expandedGrid: JsonObject): void {
    const expansion = readExpansion(expandedGrid);
    this.#changed.value = expandRows(this.gridData, expansion, this.#columnOrder);
  }

  collapseGrid(paths: readonly MemberPath[]): void {
    const { data, collapsed } = collapseRows(this.gridData, paths);
    if (collapsed.length === 0) return;
    this.#changed.value = data;
    this.#expanded.remove(collapsed);
  }

  get #columnOrder(): ColumnOrder | undefined {
    return this.#widget.context?.columnGroupOrder as ColumnOrder | undefined;
  }
}
