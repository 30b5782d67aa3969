import type { JsonObject } from "../../shared/core/json.ts";
import { OwnedValue } from "../../shared/core/OwnedValue.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { addColumns, type ColumnOrder } from "../data-grid/columns/addColumns.ts";
import {
  type GridData,
  type GridRow,
  readExpandedRows,
  readGridData,
} from "../data-grid/gridData.ts";
import { collapseRows, expandRows, listExpandedPathKeys } from "../data-grid/rows/expandRows.ts";
import { isMoreRow } from "../data-grid/rows/listRows.ts";
import {
  decodePath,
  findPathIndex,
  getPathKey,
  type MemberPath,
  startsWithPath,
} from "../data-grid/rows/memberPaths.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { ExpandedPaths } from "./ExpandedPaths.ts";
import type { GridRequests } from "./GridRequests.ts";

/** The rows of a grid, including those that the user has expanded since the server sent the grid. */
export class RowExpansion {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  readonly #requests: GridRequests;
  readonly #expandedPaths: ExpandedPaths;
  readonly #dataWithLoadedRows = new OwnedValue<GridData>(() => this.serverGrid);
  /**
   * The members that the user has collapsed. Their rows are only hidden, because they could not be loaded
   * again offline.
   */
  readonly #collapsedPaths = new OwnedValue<readonly MemberPath[]>(() => this.serverGrid);

  constructor(widget: Widget, host: WidgetHost, requests: GridRequests) {
    this.#widget = widget;
    this.#host = host;
    this.#requests = requests;
    this.#expandedPaths = new ExpandedPaths(widget, host);
    observeFields(this);
  }

  /** The grid as the server has sent it. */
  get serverGrid(): JsonObject | undefined {
    return this.#widget.rawGrid;
  }

  /** The grid with its visible rows. */
  get gridData(): GridData {
    const { loadedData } = this;
    const closed = this.#collapsedPaths.value ?? [];
    const shown = closed.length > 0 ? collapseRows(loadedData, closed).data : loadedData;
    return this.#host.isOffline ? this.#withoutServerActions(shown) : shown;
  }

  /** The grid with all loaded rows, including those below collapsed members. */
  get loadedData(): GridData {
    if (this.#dataWithLoadedRows.value) return this.#dataWithLoadedRows.value;
    const data = readGridData(this.serverGrid ?? {});
    const { columns, expansionColumns, expandedPaths } = data;
    if (expansionColumns.length === 0) return data;
    const path = decodePath(expandedPaths.at(-1));
    return { ...data, columns: addColumns(columns, expansionColumns, this.#columnOrder, path) };
  }

  /** Whether the rows below this one can be shown. Offline, only collapsed rows can be expanded again. */
  canExpand({ path }: GridRow): boolean {
    const decoded = decodePath(path);
    if (!decoded) return false;
    return !this.#host.isReadOnly || findPathIndex(decoded, this.#collapsedPaths.value ?? []) >= 0;
  }

  /** Loads the rows below these members, without the rest of the grid. Returns false after a failure. */
  async expandRows(paths: readonly MemberPath[]): Promise<boolean> {
    if (this.#host.isReadOnly) return this.#showCollapsedRows(paths);
    const parameters = this.#expandedPaths.encodeExpansionParameters(paths);
    if (!(await this.#requestRows(parameters))) return false;
    // Only add the members whose rows have arrived, so that a tap on the others requests them again. If the
    // widget is outdated, add all of them, because it will be loaded again with their rows.
    const isOutdated = !this.#widget.isLoaded;
    const open = listExpandedPathKeys(this.gridData);
    this.#expandedPaths.add(paths.filter((path) => isOutdated || open.has(getPathKey(path))));
    return true;
  }

  /** Loads `count` more rows below an expanded member. */
  async loadMoreRows({ parentPath }: GridRow, count: number): Promise<void> {
    const parent = decodePath(parentPath);
    if (!parent) return;
    const { records, pinned } = this.gridData;
    const isBelow = ({ path }: GridRow) => {
      const own = decodePath(path);
      return own?.length === parent.length + 1 && startsWithPath(own, parent);
    };
    const shown = [...records, ...(pinned?.records ?? [])].filter(isBelow);
    await this.#requestRows(
      this.#expandedPaths.encodeExpansionParameters([parent], shown.length + count),
    );
  }

  async #requestRows(encodedParameters: string): Promise<boolean> {
    const { expandedGrid: before } = this.#widget;
    const isAnswered = await this.#requests.send({
      fields: { isExpansion: true, fullWidgetRefresh: false, widgets: encodedParameters },
      mergeOptions: { keepExpansions: true },
    });
    const { expandedGrid } = this.#widget;
    if (isAnswered && expandedGrid && expandedGrid !== before)
      this.insertExpandedRows(expandedGrid);
    return isAnswered;
  }

  /** Inserts the rows that the server has sent for expanded members. */
  insertExpandedRows(expandedGrid: JsonObject): void {
    const expansion = readExpandedRows(expandedGrid);
    this.#dataWithLoadedRows.value = expandRows(this.gridData, expansion, this.#columnOrder);
    this.#collapsedPaths.value = undefined;
  }

  collapseRows(paths: readonly MemberPath[]): void {
    const { collapsed } = collapseRows(this.gridData, paths);
    if (collapsed.length === 0) return;
    this.#collapsedPaths.value = [...(this.#collapsedPaths.value ?? []), ...collapsed];
    this.#expandedPaths.remove(collapsed);
  }

  #showCollapsedRows(paths: readonly MemberPath[]): boolean {
    const closed = this.#collapsedPaths.value ?? [];
    this.#collapsedPaths.value = closed.filter((path) => findPathIndex(path, paths) < 0);
    this.#expandedPaths.add(paths.filter((path) => findPathIndex(path, closed) >= 0));
    return true;
  }

  /**
   * Removes what doesn't work offline: the arrows of rows that can't be expanded, and the function of
   * "more..." rows.
   */
  #withoutServerActions(data: GridData): GridData {
    const adaptRows = (records: readonly GridRow[]) =>
      records.map((row) => {
        if (isMoreRow(row)) return { ...row, rowType: "rest" };
        const hasUselessArrow = row.leaf === false && !row.isExpanded && !this.canExpand(row);
        return hasUselessArrow ? { ...row, leaf: true } : row;
      });
    const { records, pinned } = data;
    return {
      ...data,
      records: adaptRows(records),
      pinned: pinned && { ...pinned, records: adaptRows(pinned.records) },
    };
  }

  get #columnOrder(): ColumnOrder | undefined {
    return this.#widget.context?.columnGroupOrder as ColumnOrder | undefined;
  }
}
