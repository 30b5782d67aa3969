import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { Tied } from "../../shared/core/Tied.ts";
import { type ColumnOrder, placeColumns } from "../data-grid/columns/placeColumns.ts";
import { type GridData, type GridRow, readExpansion, readGridData } from "../data-grid/gridData.ts";
import { collapseRows, expandRows, listExpanded } from "../data-grid/rows/expandRows.ts";
import { asksForMore } from "../data-grid/rows/listRows.ts";
import {
  decodePath,
  findPathIndex,
  keyOfPath,
  type MemberPath,
  startsWithPath,
} from "../data-grid/rows/paths.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { ExpandedPaths } from "./ExpandedPaths.ts";
import type { GridRequests } from "./GridRequests.ts";

/** The server's grid, together with the rows that the user has expanded and collapsed since. */
export class RowExpansion {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  readonly #requests: GridRequests;
  readonly #expanded: ExpandedPaths;
  readonly #expansion = new Tied<GridData>(() => this.given);
  /**
   * The members that the user has collapsed. Their rows are only hidden, because they could not be loaded
   * again offline.
   */
  readonly #closed = new Tied<readonly MemberPath[]>(() => this.given);

  constructor(widget: Widget, host: WidgetHost, requests: GridRequests) {
    this.#widget = widget;
    this.#host = host;
    this.#requests = requests;
    this.#expanded = new ExpandedPaths(widget, host);
    observeFields(this);
  }

  /** The grid as the server sent it. */
  get given(): JsonObject | undefined {
    return this.#widget.sentGrid;
  }

  /** The grid with its visible rows. */
  get gridData(): GridData {
    const { known } = this;
    const closed = this.#closed.value ?? [];
    const shown = closed.length > 0 ? collapseRows(known, closed).data : known;
    return this.#host.isOffline ? this.#withoutServer(shown) : shown;
  }

  /** The grid with all loaded rows, including those below collapsed members. */
  get known(): GridData {
    if (this.#expansion.value) return this.#expansion.value;
    const data = readGridData(this.given ?? {});
    const { columns, expansionColumns, expandedPaths } = data;
    if (expansionColumns.length === 0) return data;
    const path = decodePath(expandedPaths.at(-1));
    return { ...data, columns: placeColumns(columns, expansionColumns, this.#columnOrder, path) };
  }

  /** Whether the rows below this one can be shown. Offline, only collapsed rows can be expanded again. */
  canExpand({ path }: GridRow): boolean {
    const decoded = decodePath(path);
    if (!decoded) return false;
    return !this.#host.isReadOnly || findPathIndex(decoded, this.#closed.value ?? []) >= 0;
  }

  /** Loads the rows below these members, without the rest of the grid. Returns false after a failure. */
  async requestExpansion(paths: readonly MemberPath[]): Promise<boolean> {
    if (this.#host.isReadOnly) return this.#reopen(paths);
    const wanted = this.#expanded.describeAlone(paths);
    if (!(await this.#ask(wanted))) return false;
    // Store only the members that were really expanded, so that a tap on the others requests them again. If
    // the grid is outdated, store all of them: the server then sends the whole grid, with these rows.
    const comesWhole = !this.#widget.isLoaded;
    const open = listExpanded(this.gridData);
    this.#expanded.add(paths.filter((path) => comesWhole || open.has(keyOfPath(path))));
    return true;
  }

  /** Loads `count` more rows below an expanded member. */
  async requestMore({ parentPath }: GridRow, count: number): Promise<void> {
    const parent = decodePath(parentPath);
    if (!parent) return;
    const { records, pinned } = this.gridData;
    const isBelow = ({ path }: GridRow) => {
      const own = decodePath(path);
      return own?.length === parent.length + 1 && startsWithPath(own, parent);
    };
    const shown = [...records, ...(pinned?.records ?? [])].filter(isBelow);
    await this.#ask(this.#expanded.describeAlone([parent], shown.length + count));
  }

  async #ask(widgets: string): Promise<boolean> {
    const { expandedGrid: before } = this.#widget;
    const isAnswered = await this.#requests.ask({
      fields: { isExpansion: true, fullWidgetRefresh: false, widgets },
      merge: { keepExpansions: true },
    });
    const { expandedGrid } = this.#widget;
    if (isAnswered && expandedGrid && expandedGrid !== before) this.expandGrid(expandedGrid);
    return isAnswered;
  }

  /** Inserts the rows that the server has sent for expanded members. */
  expandGrid(expandedGrid: JsonObject): void {
    const expansion = readExpansion(expandedGrid);
    this.#expansion.value = expandRows(this.gridData, expansion, this.#columnOrder);
    this.#closed.value = undefined;
  }

  collapseGrid(paths: readonly MemberPath[]): void {
    const { collapsed } = collapseRows(this.gridData, paths);
    if (collapsed.length === 0) return;
    this.#closed.value = [...(this.#closed.value ?? []), ...collapsed];
    this.#expanded.remove(collapsed);
  }

  #reopen(paths: readonly MemberPath[]): boolean {
    const closed = this.#closed.value ?? [];
    this.#closed.value = closed.filter((path) => findPathIndex(path, paths) < 0);
    this.#expanded.add(paths.filter((path) => findPathIndex(path, closed) >= 0));
    return true;
  }

  /**
   * Removes everything that needs the server: arrows of rows that can't be expanded now, and the function of
   * "more..." rows.
   */
  #withoutServer(data: GridData): GridData {
    const write = (records: readonly GridRow[]) =>
      records.map((row) => {
        if (asksForMore(row)) return { ...row, rowType: "rest" };
        const isOffered = row.leaf === false && !row.isExpanded && !this.canExpand(row);
        return isOffered ? { ...row, leaf: true } : row;
      });
    const { records, pinned } = data;
    return {
      ...data,
      records: write(records),
      pinned: pinned && { ...pinned, records: write(pinned.records) },
    };
  }

  get #columnOrder(): ColumnOrder | undefined {
    return this.#widget.context?.columnGroupOrder as ColumnOrder | undefined;
  }
}
