import { computedStruct, makeAutoObservable, observableRef } from "mobx";
import { type JsonObject, toList, toObject } from "../../shared/core/json.ts";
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
import { GridLine } from "./rows/GridLine.ts";
import { listTotals } from "./rows/listTotals.ts";
import { RowSource, type Sort } from "./rows/RowSource.ts";
import { type RowBlock, ServerRowStore } from "./rows/ServerRowStore.ts";
import { GridState } from "./state/GridState.ts";
import type { GridStateValue } from "./state/GridStateValue.ts";
import { isListOfRows } from "./state/readGridState.ts";
import { readHeaders } from "./state/readHeaders.ts";
import type { GridRecord, HeaderInfo } from "./state/swapGrid.ts";

/** The page sets this field to 1 when the selected member is to be scrolled to. */
const REVEALED = "scrollWhenZero";

/** Stands for no single member. */
const ALL_ROWS = "01";

/** The grid of a widget on a large screen: its rows, its columns, and what is open and selected. */
export class GridWidget {
  readonly host: GridHost;
  readonly state: GridState;
  readonly columns = new GridColumns((field) => this.carriedFields.has(field));
  readonly rows: ServerRowStore;
  /** All that users can do beyond reading. */
  readonly actions: GridActions;
  readonly menu: GridMenu;
  readonly #source: RowSource;
  /** The rows that are being asked for, by the line above them. */
  readonly #opening = new Set<GridLine>();
  /** The columns that opened rows have brought along. */
  #added: readonly HeaderInfo[] = [];
  /** As shown beside the headers. Of two changes, the later one counts. */
  sort: Sort | undefined = undefined;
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
      (lines) => this.#openByDefault(lines),
    );
    this.actions = makeGridActions(this);
    this.menu = new GridMenu(this);
    makeAutoObservable(
      this,
      {
        ...{ host: false, state: false, columns: false, rows: false, actions: false, menu: false },
        ...{ sort: observableRef, chosen: observableRef, carriedFields: computedStruct },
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
    const before = this.sort;
    this.sort = sort;
    const block = await this.#source.sort(sort);
    if (block) {
      this.#show(block);
      // Another order is read from its start.
      this.wantedIndex ??= 0;
    } else if (this.sort === sort) this.sort = before;
  }

  /** What a click on a header does: up at first, then down, and so on. */
  sortBy({ colId, sortable }: ColumnDef): void {
    if (!sortable) return;
    const isUp = this.sort?.colId === colId && this.sort.direction === "asc";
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

  canOpen({ isGroup }: GridLine): boolean {
    return isGroup && !this.state.gridView.renderHeaders;
  }

  toggle(line: GridLine): void {
    if (line.isOpen) this.close(line);
    else void this.open(line);
  }

  /** A second click while the rows are on their way changes nothing. */
  async open(line: GridLine): Promise<void> {
    if (!this.canOpen(line) || line.isOpen || this.#opening.has(line)) return;
    const isKnown = line.children !== undefined;
    if (!isKnown && !(await this.#load(line))) return;
    line.isOpen = true;
    if (isKnown) this.#source.trackExpansion("expandrow", line.row?.hostcode, listOpenPaths(line));
    this.rows.update();
  }

  close(line: GridLine): void {
    if (!line.isOpen) return;
    line.isOpen = false;
    this.#source.trackExpansion("collapserow", line.row?.hostcode, [line.pathList]);
    this.rows.update();
  }

  /** All rows that stand open, also those below closed ones. */
  closeAll(): void {
    const open = this.rows.lines.filter(({ parent }) => !parent).flatMap(listOpenLines);
    if (open.length === 0) return;
    for (const line of open) line.isOpen = false;
    const paths = open.map(({ pathList }) => pathList);
    this.#source.trackExpansion("collapserow", ALL_ROWS, paths);
    this.rows.update();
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
    if (selectedBys !== before.widgetData.selectedBys && drillOrderChanged) this.#reopen();
    if (selectedMember !== before.widgetData.selectedMember) {
      this.chosen = undefined;
      this.#reveal();
    }
  }

  #show(block: RowBlock): void {
    this.#opening.clear();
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
      ...{ colId: sorted.colId, direction: sorted.sort },
      ...{ isHostCode: this.#isByCode(sorted.colId), isUserSet: sortInfo?.isUserSet === true },
    };
  }

  #isByCode(colId: string): boolean {
    return this.state.gridData.sortInfo?.memberSortTypes?.[colId] === "hostCode";
  }

  /** Gives the line the rows below it, from the server if it has not sent them along. */
  async #load(line: GridLine): Promise<boolean> {
    const { row } = line;
    if (row?.children) {
      this.#addChildren(line, row.children);
      return true;
    }
    this.#opening.add(line);
    const answer = await this.#source.loadChildren(line);
    // Meanwhile the grid may have begun anew.
    if (!this.#opening.delete(line) || !answer) return false;
    this.#takeNewColumns(answer);
    this.#addChildren(line, toList(answer.children));
    return true;
  }

  #addChildren(line: GridLine, rows: readonly GridRecord[]): void {
    line.children = rows.map((row, index) => new GridLine(index, row, line));
    this.#openByDefault(line.children);
  }

  /** The server keeps which rows stood open. Below another grouping, that no longer holds. */
  #openByDefault(lines: readonly GridLine[]): void {
    const { drillOrderChanged, drillOrderChangeStart, lastExpandableDrillOrder } =
      this.state.widgetData;
    const isRegrouped =
      drillOrderChanged && (drillOrderChangeStart ?? 0) - 1 > (lastExpandableDrillOrder ?? 0);
    if (isRegrouped) return;
    for (const line of lines) {
      const { row } = line;
      if (!row?.expanded || !line.isGroup || !Number.isInteger(row.groupBy)) continue;
      if (row.children) {
        this.#addChildren(line, row.children);
        line.isOpen = true;
      } else void this.open(line);
    }
  }

  /** What stands below these rows is of another grouping now. */
  #reopen(): void {
    const level = (this.state.widgetData.drillOrderChangeStart ?? 0) - 1;
    const stale = this.rows.lines.filter(({ row }) => row?.groupBy === level);
    for (const line of stale) {
      const { isOpen, row = {} } = line;
      const { children: _stale, ...others } = row;
      Object.assign(line, { row: others, children: undefined, isOpen: false });
      if (isOpen) void this.open(line);
    }
    this.rows.update();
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

function listOpenLines(line: GridLine): readonly GridLine[] {
  const below = (line.children ?? []).flatMap(listOpenLines);
  return line.isOpen ? [line, ...below] : below;
}

/** Its own path, and those of all open rows below it. */
function listOpenPaths(line: GridLine): readonly GridLine["pathList"][] {
  const below = (line.children ?? []).filter(({ isOpen }) => isOpen).flatMap(listOpenPaths);
  return [line.pathList, ...below];
}
