import { computedStruct, makeAutoObservable, observableRef } from "mobx";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { changeGrid } from "./changeGrid.ts";
import {
  type ColumnDef,
  isEditable,
  listColumns,
  type SortDirection,
} from "./columns/ColumnDef.ts";
import { GridColumns } from "./columns/GridColumns.ts";
import { insertColumns } from "./columns/insertColumns.ts";
import { type GridActions, type GridPlace, makeGridActions } from "./GridActions.ts";
import type { GridHost } from "./GridHost.ts";
import { GridMenu } from "./menus/GridMenu.ts";
import type { GridLine } from "./rows/GridLine.ts";
import { listTotals } from "./rows/listTotals.ts";
import { OpenRows } from "./rows/OpenRows.ts";
import { RowSource, type Sort } from "./rows/RowSource.ts";
import { type RowBlock, ServerRowStore } from "./rows/ServerRowStore.ts";
import { GridState } from "./state/GridState.ts";
import type { GridStateValue } from "./state/GridStateValue.ts";
import { isListOfRows } from "./state/readGridState.ts";
import { readHeaders } from "./state/readHeaders.ts";
import type { GridRecord, HeaderInfo } from "./state/swapGrid.ts";

/** The page sets this field to 1 when the selected member is to be scrolled to. */
const REVEALED = "scrollWhenZero";

/** The grid of a widget on a large screen: its rows, its columns, and what is open and selected. */
export class GridWidget {
  readonly host: GridHost;
  readonly state: GridState;
  readonly columns = new GridColumns((field) => this.carriedFields.has(field));
  readonly rows: ServerRowStore;
  readonly openRows: OpenRows;
  /** All that users can do beyond reading. */
  readonly actions: GridActions;
  readonly menu: GridMenu;
  readonly #source: RowSource;
  /** The columns that opened rows have brought along. */
  #added: readonly HeaderInfo[] = [];
  /** In which the rows on show are, as told beside the headers. */
  sort: Sort | undefined = undefined;
  /** What the user wants instead, until the server has answered. */
  #wantedSort: Sort | undefined;
  /** What the user has selected in place of the member that the widget names. */
  chosen: { readonly line: GridLine | undefined } | undefined = undefined;
  /** The sum of the checked members is being made. */
  isCheckPending = false;
  /** The place of a row of the first level that the view is to scroll to. */
  wantedIndex: number | undefined = undefined;

  constructor(host: GridHost) {
    this.host = host;
    this.state = new GridState(host.widgetRecord, (before) => this.#follow(before));
    this.#source = new RowSource(host, this.state);
    this.rows = new ServerRowStore(
      (first) => this.#source.loadBlock(first, this.sort),
      (lines) => this.openRows.openByDefault(lines),
    );
    this.openRows = new OpenRows(this.rows, this.#source, this.state, (answer) =>
      this.#takeNewColumns(answer),
    );
    this.actions = makeGridActions(this);
    this.menu = new GridMenu(this);
    makeAutoObservable(
      this,
      {
        host: false,
        state: false,
        columns: false,
        rows: false,
        openRows: false,
        actions: false,
        menu: false,
        sort: observableRef,
        chosen: observableRef,
        carriedFields: computedStruct,
      },
      { autoBind: true },
    );
    this.#takeColumns();
    this.showHeld();
  }

  /** Follows the widget until the returned function is called. */
  attach(): () => void {
    const end = this.state.attach();
    return () => {
      end();
      this.rows.end();
      this.actions.end();
    };
  }

  /** The one row that is selected. */
  get selected(): GridLine | undefined {
    if (this.chosen) return this.chosen.line;
    const { encodedHostCode } = this.state.widgetData.selectedMember ?? {};
    if (!encodedHostCode) return undefined;
    return this.rows.lines.find(
      ({ row, parent }) => !parent && row?.encodedHostcode === encodedHostCode,
    );
  }

  /** The columns that some row on show has a figure for: the server sends alike rows together. */
  get carriedFields(): ReadonlySet<string> {
    const { lines } = this.rows;
    const isFirst = ({ parent }: GridLine, index: number) => {
      const before = lines[index - 1];
      return !before?.row || before.parent !== parent;
    };
    return new Set(lines.filter(isFirst).flatMap(({ row = {} }) => Object.keys(row)));
  }

  get message(): string | undefined {
    return this.state.gridData.message || undefined;
  }

  /** Another form of grid is another one to whoever draws it. */
  get key(): string {
    const { gridView, gridData } = this.state;
    return [gridView.renderHeaders, gridData.pageData?.pageSize, this.hasPages].join();
  }

  /** Rows stand in pages, between which a bar leads. */
  get hasPages(): boolean {
    const { gridView, gridData } = this.state;
    return (
      !gridView.infiniteGridScrolling &&
      gridData.pageData !== undefined &&
      !isListOfRows(this.host.widgetRecord)
    );
  }

  /** `pendingText` is shown until a sum of checked members has come. */
  listTotals(pendingText: string): readonly GridRecord[] {
    return listTotals(
      this.state,
      this.host.widgetRecord,
      this.isCheckPending ? pendingText : undefined,
    );
  }

  /** Shows the rows that the state holds, from the first level on. */
  showHeld(): void {
    this.#show(this.#source.held);
  }

  /** The server puts the rows in order. Until they come, the old ones stay; they do if it refuses. */
  async changeSort(sort: Sort): Promise<void> {
    this.#wantedSort = sort;
    this.rows.pause();
    const block = await this.#source.sort(sort);
    if (block) {
      this.sort = sort;
      this.#show(block);
      // Another order is read from its start.
      this.wantedIndex ??= 0;
    }
    if (this.#wantedSort !== sort) return;
    this.#wantedSort = undefined;
    this.rows.resume();
  }

  /** What a click on a header does: up at first, then down, and so on. */
  sortBy({ colId, sortable }: ColumnDef): void {
    if (!sortable) return;
    const sort = this.#wantedSort ?? this.sort;
    const isUp = sort?.colId === colId && sort.direction === "asc";
    const direction: SortDirection = isUp ? "desc" : "asc";
    void this.changeSort({ colId, direction, isHostCode: this.#isByCode(colId), isUserSet: true });
  }

  /** Whether a user may enter a figure: in this column or, of a grid that is turned over, in this row. */
  canEdit({ line: { row }, def, isTotal }: GridPlace): boolean {
    if (!row || isTotal || def.kind === "rowHeader") return false;
    if (isEditable(def)) return true;
    const header = this.state.gridData.rows?.headerMap?.[String(row["member-field"])];
    return (
      header !== undefined && def.header.headerSubType !== "totalData" && isEditable({ header })
    );
  }

  showCheckedTotals(): void {
    void this.setCheckedTotalsHidden(false);
  }

  /** The server adds up the members that are checked, or no longer does. */
  async setCheckedTotalsHidden(hideGridCheckedTotals: boolean): Promise<void> {
    await changeGrid(this.host, { properties: JSON.stringify({ hideGridCheckedTotals }) });
  }

  /** Shows this row alone as selected, or none. */
  select(line: GridLine | undefined): void {
    this.chosen = { line: line?.row?.hostcode === undefined ? undefined : line };
  }

  /** The view has scrolled to where it was to go. */
  onRevealed(): void {
    this.wantedIndex = undefined;
    this.host.widgetRecord.set(REVEALED, null);
  }

  /** Follows what the state has taken over. */
  #follow(before: GridStateValue): void {
    const { gridRecord, gridData, widgetData } = this.state;
    if (gridData.columnDefs !== before.gridData.columnDefs) this.#takeColumns();
    if (gridRecord !== before.gridRecord) {
      this.showHeld();
      return;
    }
    const { selectedBys, selectedMember, drillOrderChanged } = widgetData;
    if (selectedBys !== before.widgetData.selectedBys && drillOrderChanged) this.openRows.reopen();
    if (selectedMember !== before.widgetData.selectedMember) {
      this.chosen = undefined;
      this.#reveal();
    }
  }

  #show(block: RowBlock): void {
    this.openRows.forget();
    this.#added = [];
    this.chosen = undefined;
    this.rows.start(block, this.#source.blockSize);
    if (this.host.widgetRecord.get(REVEALED) === 1) this.#reveal();
  }

  /** Has the view scroll to the selected member, if that is among these rows. */
  #reveal(): void {
    const { gridData, gridView, widgetData } = this.state;
    const { index = -1 } = widgetData.selectedMember ?? {};
    const { pageSize, currentPage = 1 } = gridData.pageData ?? {};
    if (index < 0) return;
    if (gridView.infiniteGridScrolling || !pageSize) this.wantedIndex = index;
    else if (Math.floor(index / pageSize) === currentPage - 1) this.wantedIndex = index % pageSize;
  }

  #takeColumns(): void {
    const { gridData, widgetData } = this.state;
    const { columnDefs, sortInfo } = gridData;
    this.columns.defs = insertColumns(columnDefs, this.#added, widgetData.columnGroupOrder);
    const sorted = listColumns(columnDefs).find(({ sort }) => sort);
    this.sort = sorted?.sort && {
      colId: sorted.colId,
      direction: sorted.sort,
      isHostCode: this.#isByCode(sorted.colId),
      isUserSet: sortInfo?.isUserSet === true,
    };
  }

  #isByCode(colId: string): boolean {
    return this.state.gridData.sortInfo?.memberSortTypes?.[colId] === "hostCode";
  }

  #takeNewColumns({ columns, columnWidths }: JsonObject): void {
    const { headerMap = columns } = toObject(columns);
    const headers = Object.values(readHeaders({ headerMap })?.headerMap ?? {});
    const { columnGroupOrder } = this.state.widgetData;
    this.#added = [...this.#added, ...headers];
    this.columns.defs = insertColumns(this.columns.defs, headers, columnGroupOrder);
    this.columns.widen(toObject(columnWidths));
  }
}
