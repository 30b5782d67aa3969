import { compareStructural, computedStruct } from "mobx";
import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { uuid } from "../../shared/core/uuid.ts";
import { isSameId, type WidgetId } from "../host/HostApi.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import { watchDashboard } from "../host/page.ts";
import { hearChanges } from "../host/widgets.ts";
import { changeGrid } from "./changeGrid.ts";
import { type ColumnDef, isEditable, listColumns } from "./columns/ColumnDef.ts";
import { GridColumns } from "./columns/GridColumns.ts";
import { Entering } from "./entering/Entering.ts";
import { SentFigures } from "./entering/SentFigures.ts";
import { type GridActions, type GridPlace, makeGridActions } from "./GridActions.ts";
import type { GridHost } from "./GridHost.ts";
import { sideOf } from "./members/cellMember.ts";
import { Selection } from "./members/Selection.ts";
import { GridMenu } from "./menus/GridMenu.ts";
import { changeRows, keyOf } from "./rows/changeRows.ts";
import type { GridLine } from "./rows/GridLine.ts";
import { listTotals } from "./rows/listTotals.ts";
import { OpenRows } from "./rows/OpenRows.ts";
import { RowSource } from "./rows/RowSource.ts";
import { ServerRowStore } from "./rows/ServerRowStore.ts";
import { hasOtherMembers, isRegrouped } from "./state/drillOrder.ts";
import { findHeader } from "./state/findHeader.ts";
import { GridState } from "./state/GridState.ts";
import type { GridData, GridStateValue, SumFlag, WidgetData } from "./state/GridStateValue.ts";
import { isListOfRows } from "./state/readGridState.ts";
import { isSameOrder, readSort, type Sort } from "./state/sort.ts";
import type { GridRecord } from "./state/swapGrid.ts";
import { Wishes } from "./state/Wishes.ts";

/** Hidden columns of series stay hidden, whatever rows have for them. */
const SERIES_PREFIX = "sid_";
/** The page sets this field to 1 when the selected member is to be scrolled to. */
const REVEALED = "scrollWhenZero";
/** Whoever finds a grid again that soon goes on with a figure in it. */
const RETURN_MS = 5000;

const grids = new WeakMap<WidgetRecord, GridWidget>();

/** A widget that is mounted again keeps its grid, with all that is still on its way. */
export function gridOf(host: GridHost): GridWidget {
  const grid = grids.get(host.widgetRecord) ?? new GridWidget(host);
  grids.set(host.widgetRecord, grid);
  return grid;
}

/** The grid of a widget on a large screen: its rows, its columns, and what is open and selected. */
export class GridWidget {
  readonly host: GridHost;
  readonly state: GridState;
  readonly source = new RowSource(this);
  /** What the server has not settled lies over what `state` knows. */
  readonly wishes: Wishes;
  readonly columns = new GridColumns(
    () => this.state.gridData.columnDefs,
    (field) => this.carriedFields.has(field),
  );
  readonly rows: ServerRowStore;
  readonly openRows = new OpenRows(this);
  readonly entering = new Entering(this);
  readonly sentFigures = new SentFigures(this);
  readonly selection = new Selection(this);
  /** All that users can do beyond reading. */
  readonly actions: GridActions;
  readonly menu: GridMenu;
  readonly #id = uuid();
  /** How often it is on the page. */
  #drawings = 0;
  /** The place of a row of the first level that the view is to scroll to. */
  wantedIndex: number | undefined = undefined;

  constructor(host: GridHost) {
    this.host = host;
    this.state = new GridState(host.widgetRecord, this.#follow);
    this.wishes = new Wishes(host, {
      findMore: (isUrgent) => this.source.findBlock(isUrgent),
      onUnmarked: () => this.rows.update(),
      onOutdated: () => this.sentFigures.onOutdated(),
      onUnsure: () => this.#makeSure(),
      onRest: () => this.entering.dropGone(),
    });
    this.rows = new ServerRowStore(this.wishes, this.openRows.openByDefault);
    this.actions = makeGridActions(this);
    this.menu = new GridMenu(this);
    observeFields(this, { carriedFields: computedStruct });
    this.showHeld();
  }

  /** Follows the widget until the returned function is called. */
  attach(): () => void {
    this.#drawings += 1;
    const endState = this.state.attach();
    const endFigures = this.sentFigures.attach();
    const endWatching = this.sentFigures.watchEntering();
    const endChanges = hearChanges(this.#followDialog);
    const isOpen = watchDashboard();
    return () => {
      endState();
      endFigures();
      endChanges();
      this.rows.end();
      this.actions.end();
      this.#drawings -= 1;
      // Keys of the page may lead to another dashboard, of which it may tell only later.
      if (!isOpen()) this.entering.leave();
      setTimeout(() => {
        if (this.#drawings === 0) this.entering.leave();
        endWatching();
      }, RETURN_MS);
    };
  }

  /** Of the columns that are hidden without figures, those that some row on show has one for. */
  get carriedFields(): ReadonlySet<string> {
    const waiting = new Set(
      listColumns(this.state.gridData.columnDefs)
        .filter(({ hidden, colId }) => hidden && !colId.startsWith(SERIES_PREFIX))
        .map(({ colId }) => colId),
    );
    if (waiting.size === 0) return waiting;
    const carried = new Set<string>();
    // To look for each column in each row takes many times as long where no row has it.
    for (const { row = {} } of this.rows.lines) {
      for (const field of Object.keys(row)) if (waiting.has(field)) carried.add(field);
    }
    return carried;
  }

  get message(): string | undefined {
    return this.state.gridData.message || undefined;
  }

  /** Another widget, or another form of grid, is another one to whoever draws it. */
  get key(): string {
    const { gridView, gridData } = this.state;
    return [this.#id, gridView.renderHeaders, gridData.pageData?.pageSize, this.hasPages].join();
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

  /** The sum of the checked members is being made. */
  get isCheckPending(): boolean {
    return this.wishes.list.some(({ rows }) => rows?.checked !== undefined);
  }

  /** `pendingText` is shown until a sum of checked members has come. */
  listTotals(pendingText: string): readonly GridRecord[] {
    return listTotals(
      this.state,
      this.host.widgetRecord,
      this.isCheckPending ? pendingText : undefined,
    );
  }

  /** In which the rows are, or are to be as soon as they come. */
  get sort(): Sort | undefined {
    return this.wishes.find("sort") ?? readSort(this.state.gridData.sortInfo);
  }

  /** All that the user looks at has come, and nothing else is wanted. */
  get isResting(): boolean {
    return this.wishes.isResting && !this.rows.hasFailed && this.rows.findMissing() === undefined;
  }

  /** The answer to a dialog may get lost, or lack what was done in the grid since. */
  readonly #followDialog = (id: WidgetId) => {
    const { sentFigures, source } = this;
    const { news } = sentFigures;
    return (isLost: boolean): void => {
      const isUnsure = isLost || news !== sentFigures.news;
      if (!isUnsure || !isSameId(id, this.host.widgetId)) return;
      // Who asks for all sets the order, and the server may have another one by now.
      this.#makeSure(() => source.describePage());
      this.#makeSure(() => (isLost ? source.describeAll() : source.describeFigures()));
    };
  };

  /** Its user has heard why something failed, and needs no second message. */
  #makeSure(describe = () => this.source.describeAll()): void {
    void this.sentFigures.catchUp({
      describe,
      explain: () => undefined,
      refuse: this.wishes.doubt,
    });
  }

  /** Whether its row and its column are still there, be it out of sight. */
  has({ line, def }: GridPlace): boolean {
    const isColumn = this.columns.shown.some(({ def: { colId } }) => colId === def.colId);
    return !this.message && isColumn && this.findLine(line.key) !== undefined;
  }

  /** New figures come in lines of their own. */
  findLine(key: string): GridLine | undefined {
    return this.rows.lines.find((line) => line.key === key);
  }

  /** Shows the rows that the state holds, from the first level on. Others may stand in the same order. */
  showHeld(isInOrder = false): void {
    this.selection.settle();
    this.#start(isInOrder);
    if (this.host.widgetRecord.get(REVEALED) === 1) this.#reveal();
  }

  /** Once nobody enters figures there any more, members take the places that the server has told with these. */
  letGo(): void {
    if (!this.rows.isHolding || this.entering.isHolding) return;
    this.followDay();
    this.#start(true);
  }

  #start(isInOrder: boolean): void {
    this.columns.held = undefined;
    this.rows.start(this.source.held, { blockSize: this.source.blockSize, isInOrder });
  }

  /**
   * Some rows have just come. After a night, those beside them and all sums are yesterday's. Who enters
   * figures finds the rows where they were, until that is done.
   */
  followDay(): void {
    if (this.rows.isOfAnotherDay && !this.entering.isUnderWay) void this.sentFigures.catchUp();
  }

  /** The server has settled what becomes of some rows. More may have come with that. */
  takeRows(keys: ReadonlySet<string>, fields: JsonObject, more: JsonObject = {}): void {
    const { heldRows } = this.state;
    this.state.take({ ...more, records: changeRows(heldRows, keys, fields) });
    this.rows.change(keys, fields);
  }

  /** What a click on a header does: up at first, then down, and so on. */
  sortBy({ colId, sortable }: ColumnDef): void {
    if (!sortable) return;
    const { sort, state } = this;
    const own = sort?.colId === colId ? sort : undefined;
    const isUp = own?.direction === "asc";
    const known = state.gridData.sortInfo?.memberSortTypes?.[colId];
    const isHostCode = own?.isHostCode ?? known === "hostCode";
    void this.source.sort({ colId, direction: isUp ? "desc" : "asc", isHostCode, isUserSet: true });
  }

  /** Whether a user may enter a figure: in this column or, of a grid that is turned over, in this row. */
  canEdit({ line: { row }, def }: GridPlace): boolean {
    if (!row || def.kind === "rowHeader") return false;
    if (isEditable(def)) return true;
    return def.header.headerSubType !== "totalData" && this.#isEditableRow(row);
  }

  /** Whether there are figures for users to enter at all. */
  get isForEntering(): boolean {
    const { columns, rows } = this;
    if (columns.shown.some(({ def }) => isEditable(def))) return true;
    return rows.lines.some(({ row }) => row && this.#isEditableRow(row));
  }

  #isEditableRow(row: GridRecord): boolean {
    const header = findHeader(String(row["member-field"]), this.state.gridData.rows);
    return header !== undefined && isEditable({ header });
  }

  showCheckedTotals(): void {
    void this.hide("hideGridCheckedTotals", false);
  }

  /** Takes sums of one kind off the grid, or brings them back. */
  hide(flag: SumFlag, isHidden: boolean): Promise<boolean> {
    const hidden = { [flag]: isHidden };
    return changeGrid(this, { properties: JSON.stringify(hidden) }, { hidden });
  }

  /** The view has scrolled to where it was to go. */
  onRevealed(): void {
    this.wantedIndex = undefined;
    this.host.widgetRecord.set(REVEALED, null);
  }

  /** Follows what the state has taken over. */
  readonly #follow = (before: GridStateValue): void => {
    const { gridData, widgetData } = this.state;
    if (gridData.records !== before.gridData.records) {
      const hasOthers = isRegrouped(widgetData);
      if (hasOthers) {
        const records = this.state.heldRows.map((row) => ({ ...row, expanded: false }));
        this.state.take({ records });
      }
      const isInOrder = isSameOrder(gridData.sortInfo, before.gridData.sortInfo);
      // Pages may show later what follows from a figure.
      const isOfFigure = () =>
        this.sentFigures.isTelling || (isInOrder && this.#hasSameMembers(before));
      const holds = this.entering.isHolding && isOfFigure();
      const isOther = this.selection.isOther(before.widgetData);
      if (holds && !hasOthers) this.#hold(before);
      else this.showHeld(isInOrder && !hasOthers);
      this.wantedIndex ??= findStart(before.widgetData, widgetData);
      if (isOther) this.#reveal();
      this.entering.dropGone();
      return;
    }
    const { selectedBys, drillOrderChanged } = widgetData;
    if (selectedBys !== before.widgetData.selectedBys && drillOrderChanged) this.openRows.reopen();
    if (this.selection.follow(before.widgetData)) this.#reveal();
  };

  /** Under another filter, there are more members or fewer, or all are others. */
  #hasSameMembers({ gridData: before }: GridStateValue): boolean {
    const { gridData } = this.state;
    if (countRows(gridData) !== countRows(before)) return false;
    if (this.#hasMembersInColumns) return compareStructural(listIds(gridData), listIds(before));
    // Further down, a few may have come in by what was entered. Another filter is told from its start.
    if (this.source.held.first > 0) return true;
    // Those on show may all have left this page by what was entered for them.
    const shown = this.rows.lines.map(({ key }) => key);
    const known = new Set([...shown, ...before.records.map(keyOf)]);
    return gridData.records.some((row) => known.has(keyOf(row)));
  }

  /** They may be sorted by what is entered. Whoever goes on to the next member finds it where it was. */
  #hold({ gridData }: GridStateValue): void {
    this.rows.outdate();
    this.rows.hold(this.source.held);
    if (this.#hasMembersInColumns) this.columns.held ??= gridData.columnDefs;
  }

  get #hasMembersInColumns(): boolean {
    return sideOf(this, "dateTime") === "column";
  }

  /** Has the view scroll to the selected member, if that is among these rows. */
  #reveal(): void {
    this.wantedIndex = this.selection.findIndex() ?? this.wantedIndex;
  }
}

/** Of all columns, in whatever order these stand. */
function listIds({ columnDefs }: GridData): readonly string[] {
  return listColumns(columnDefs)
    .map(({ colId }) => colId)
    .toSorted();
}

/** Whoever goes into a member reads what is below it from its first row on. */
function findStart(before: WidgetData, { selectedBys }: WidgetData): number | undefined {
  return hasOtherMembers(before.selectedBys, selectedBys) ? 0 : undefined;
}

function countRows({ pageData, records }: GridData): number {
  return pageData?.totalRecords ?? records.length;
}
