import { compareStructural, computedStruct } from "mobx";
import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { uuid } from "../../shared/core/uuid.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import { makeDashboardOpenCheck } from "../host/page.ts";
import { onWidgetChange } from "../host/widgets.ts";
import { changeGrid } from "./changeGrid.ts";
import { type ColumnDef, flattenColumns } from "./columns/ColumnDef.ts";
import { GridColumns } from "./columns/GridColumns.ts";
import { FigureEntry } from "./entering/FigureEntry.ts";
import { SentFigures } from "./entering/SentFigures.ts";
import type { GridCell } from "./GridCell.ts";
import type { GridHost } from "./GridHost.ts";
import { CellClicks } from "./members/CellClicks.ts";
import { CheckedMembers } from "./members/CheckedMembers.ts";
import { memberSideOf } from "./members/cellMember.ts";
import { MemberSelection } from "./members/MemberSelection.ts";
import { GridMenu } from "./menus/GridMenu.ts";
import { changeRows, rowKeyOf } from "./rows/changeRows.ts";
import type { GridLine } from "./rows/GridLine.ts";
import { GridReloader } from "./rows/GridReloader.ts";
import { listTotals, type TotalsRow } from "./rows/listTotals.ts";
import { RowExpansion } from "./rows/RowExpansion.ts";
import { RowLoader } from "./rows/RowLoader.ts";
import { ServerRowStore } from "./rows/ServerRowStore.ts";
import { GridState } from "./state/GridState.ts";
import type { GridData, GridStateValue, TotalsFlag, WidgetData } from "./state/GridStateValue.ts";
import {
  compareGroupings,
  hasFirstLevelChanged,
  mustCollapseRows,
} from "./state/groupingChange.ts";
import { PendingChanges } from "./state/PendingChanges.ts";
import { hasNonMemberRows } from "./state/readGridState.ts";
import { isSameSortOrder, readMainSort, type Sort } from "./state/sort.ts";

/**
 * The ids of series columns start with this. If such a column is hidden, it stays hidden, even if rows have
 * figures for it.
 */
const SERIES_PREFIX = "sid_";
/**
 * The host page sets this field to 1 when the grid should scroll to the selected member. The field's name is
 * misleading.
 */
const SCROLL_TO_SELECTION_FIELD = "scrollWhenZero";
/**
 * If a removed grid is shown again within this time, the user can finish the figure that they were typing.
 */
const REMOUNT_TIMEOUT_MS = 5000;

const grids = new WeakMap<WidgetRecord, GridWidget>();

/**
 * Returns the grid of this widget. If the widget is removed and shown again, it gets the same grid, so that
 * running requests are not lost.
 */
export function findOrCreateGrid(host: GridHost): GridWidget {
  const grid = grids.get(host.widgetRecord) ?? new GridWidget(host);
  grids.set(host.widgetRecord, grid);
  return grid;
}

/**
 * The state of a data grid in the viewer: its rows and columns, and which of them are expanded or selected.
 */
export class GridWidget {
  readonly host: GridHost;
  readonly state: GridState;
  readonly rowLoader = new RowLoader(this);
  readonly reloader = new GridReloader(this);
  /** Changes that the server has not answered yet. They take precedence over `state`. */
  readonly pendingChanges: PendingChanges;
  readonly columns = new GridColumns(
    () => this.state.gridData.columnDefs,
    (field) => this.hiddenColumnsWithFigures.has(field),
  );
  readonly rows: ServerRowStore;
  readonly rowExpansion = new RowExpansion(this);
  readonly figureEntry = new FigureEntry(this);
  readonly sentFigures = new SentFigures(this);
  readonly selection = new MemberSelection(this);
  readonly checkedMembers = new CheckedMembers(this);
  readonly clicks = new CellClicks(this);
  readonly menu = new GridMenu(this);
  readonly #id = uuid();
  /** How many views on the page show this grid. The same widget can be on the page twice. */
  #mountCount = 0;
  #removalTimer: ReturnType<typeof setTimeout> | undefined;
  /** The index of the first-level row to which the view should scroll. */
  scrollTargetIndex: number | undefined = undefined;

  constructor(host: GridHost) {
    this.host = host;
    this.state = new GridState(host.widgetRecord, this.#applyStateChange);
    this.pendingChanges = new PendingChanges(host, {
      createLoadRequest: (isUrgent) => this.rowLoader.createBlockRequest(isUrgent),
      onRowChangeFailed: () => this.rows.rebuildLines(),
      onOutdatedAnswer: () => this.reloader.reloadIfFiguresMissing(),
      onOutOfSync: () => this.reloader.reloadQuietly(),
      onIdle: () => this.figureEntry.detachDraftIfCellGone(),
    });
    this.rows = new ServerRowStore(this.pendingChanges, this.rowExpansion.loadMissingChildren);
    observeFields(this, { hiddenColumnsWithFigures: computedStruct });
    this.showLoadedRows();
  }

  /** Call when a view shows the grid, and call the returned function when the view is removed. */
  mount(): () => void {
    this.#mountCount += 1;
    const endState = this.state.followRecord();
    const endFigures = this.sentFigures.startShowingAnswers();
    const endWatching = this.sentFigures.saveDraftOnPageClose();
    const endChanges = onWidgetChange(this.reloader.trackDialogChange);
    const isOpen = makeDashboardOpenCheck();
    return () => {
      endState();
      endFigures();
      endChanges();
      this.rows.cancelLoading();
      this.clicks.cancelPendingClick();
      this.#mountCount -= 1;
      // If the user has opened another dashboard, save the figure that they were typing. If the host page
      // doesn't report the new dashboard yet, the timeout below saves it.
      if (!isOpen()) this.figureEntry.endEntry();
      // The time begins again with each removal.
      clearTimeout(this.#removalTimer);
      this.#removalTimer = setTimeout(() => {
        if (this.#mountCount === 0) this.figureEntry.endEntry();
      }, REMOUNT_TIMEOUT_MS);
      setTimeout(endWatching, REMOUNT_TIMEOUT_MS);
    };
  }

  /**
   * The ids of hidden columns that are shown nevertheless, because at least one row has a figure for them.
   */
  get hiddenColumnsWithFigures(): ReadonlySet<string> {
    const hiddenFields = new Set(
      flattenColumns(this.state.gridData.columnDefs)
        .filter(({ hidden, colId }) => hidden && !colId.startsWith(SERIES_PREFIX))
        .map(({ colId }) => colId),
    );
    if (hiddenFields.size === 0) return hiddenFields;
    const filledFields = new Set<string>();
    // Iterate over the fields that each row has. Looking up each hidden column in each row would be many
    // times slower.
    for (const { row = {} } of this.rows.lines) {
      for (const field of Object.keys(row)) if (hiddenFields.has(field)) filledFields.add(field);
    }
    return filledFields;
  }

  get message(): string | undefined {
    return this.state.gridData.message || undefined;
  }

  /**
   * The `key` of the view. It changes when the grid shows entirely different rows, or divides them into other
   * pages. The new view then starts at the first row.
   */
  get reactKey(): string {
    const { viewFlags, gridData } = this.state;
    return [this.#id, viewFlags.renderHeaders, gridData.pageData?.pageSize, this.hasPages].join();
  }

  /** Whether the grid has pages. Otherwise, the user scrolls through all rows. */
  get hasPages(): boolean {
    const { viewFlags, gridData } = this.state;
    return (
      !viewFlags.infiniteGridScrolling &&
      gridData.pageData !== undefined &&
      !hasNonMemberRows(this.host.widgetRecord)
    );
  }

  get areCheckedTotalsLoading(): boolean {
    return this.pendingChanges.list.some(({ rowChange }) => rowChange?.checked !== undefined);
  }

  listTotals(): readonly TotalsRow[] {
    return listTotals(this.state, this.host.widgetRecord, this.areCheckedTotalsLoading);
  }

  /** The order of the rows. If the user has just changed it, the sorted rows may still be loading. */
  get sort(): Sort | undefined {
    return this.pendingChanges.findLatest("sort") ?? readMainSort(this.state.gridData.sortInfo);
  }

  /** Whether all visible rows have loaded, and no request is waiting. */
  get isIdle(): boolean {
    return (
      this.pendingChanges.isIdle &&
      !this.rows.hasFailedRows &&
      this.rows.findNextBlockStart() === undefined
    );
  }

  /** Whether the row and the column of a cell still exist, even if they are scrolled out of view. */
  hasCell({ line, def }: GridCell): boolean {
    const isColumn = this.columns.shownColumns.some(({ def: { colId } }) => colId === def.colId);
    return !this.message && isColumn && this.findLine(line.key) !== undefined;
  }

  /** Finds a row by its key. Store the key and not the line, because answers can replace lines. */
  findLine(key: string): GridLine | undefined {
    return this.rows.lines.find((line) => line.key === key);
  }

  /**
   * Shows the rows that `state` contains. In an endless grid, these are only some of all rows. If the sort
   * order is unchanged, the others stay visible until they are reloaded.
   */
  showLoadedRows(isOrderUnchanged = false): void {
    this.selection.resetToRecord();
    this.#resetRows(isOrderUnchanged);
    if (this.host.widgetRecord.get(SCROLL_TO_SELECTION_FIELD) === 1) this.#scrollToSelection();
  }

  /**
   * Call when the server has answered all entered figures. Moves the rows to their positions in the server's
   * order, unless the user is still entering figures.
   */
  moveRowsToServerOrder(): void {
    if (!this.rows.isOrderFrozen || this.figureEntry.mustKeepRowOrder) return;
    this.reloader.reloadIfNewDay();
    this.#resetRows(true);
  }

  #resetRows(isOrderUnchanged: boolean): void {
    this.columns.frozenDefs = undefined;
    this.rows.replaceRows(this.rowLoader.loadedRows, {
      blockSize: this.rowLoader.blockSize,
      isInOrder: isOrderUnchanged,
    });
  }

  /**
   * Changes fields of the rows with these keys. `gridFields` are fields of the whole grid that have changed
   * as well.
   */
  updateRows(keys: ReadonlySet<string>, fields: JsonObject, gridFields: JsonObject = {}): void {
    const { storedRows } = this.state;
    this.state.updateRecord({ ...gridFields, records: changeRows(storedRows, keys, fields) });
    this.rows.updateRows(keys, fields);
  }

  /**
   * Sorts the rows by a column: in ascending order at the first click on its header, and in descending order
   * at the next one.
   */
  toggleSort({ colId, sortable }: ColumnDef): void {
    if (!sortable) return;
    const { sort, state } = this;
    const currentSort = sort?.colId === colId ? sort : undefined;
    const isAscending = currentSort?.direction === "asc";
    const storedSortType = state.gridData.sortInfo?.memberSortTypes?.[colId];
    const isHostCode = currentSort?.isHostCode ?? storedSortType === "hostCode";
    void this.rowLoader.sort({
      colId,
      direction: isAscending ? "desc" : "asc",
      isHostCode,
      isUserSet: true,
    });
  }

  /** Hides or shows one kind of totals. Resolves to false if the server has refused this. */
  setTotalsHidden(flag: TotalsFlag, isHidden: boolean): Promise<boolean> {
    const hiddenTotals = { [flag]: isHidden };
    return changeGrid(this, { properties: JSON.stringify(hiddenTotals) }, { hiddenTotals });
  }

  /** Call when the view has scrolled to `scrollTargetIndex`. */
  clearScrollTarget(): void {
    this.scrollTargetIndex = undefined;
    this.host.widgetRecord.set(SCROLL_TO_SELECTION_FIELD, null);
  }

  /** Called after the host page has applied an answer to `state`. `before` is the previous state. */
  readonly #applyStateChange = (before: GridStateValue): void => {
    const { gridData, widgetData } = this.state;
    const grouping = compareGroupings(before.widgetData.groupingLevels, widgetData.groupingLevels);
    if (gridData.records !== before.gridData.records) {
      const mustCollapse = mustCollapseRows(grouping);
      if (mustCollapse) {
        const records = this.state.storedRows.map((row) => ({ ...row, expanded: false }));
        this.state.updateRecord({ records });
      }
      const isOrderUnchanged = isSameSortOrder(gridData.sortInfo, before.gridData.sortInfo);
      // Some host pages apply the answer to an entered figure with a delay. The grid recognises it, because
      // it contains the same members in the same order.
      const isFigureAnswer = () =>
        this.sentFigures.answers.isPageApplyingAnswer ||
        (isOrderUnchanged && this.#hasSameMembers(before));
      const mustHoldRows = this.figureEntry.mustKeepRowOrder && isFigureAnswer();
      const hasOtherSelection = this.selection.hasSelectionChangedSince(before.widgetData);
      if (mustHoldRows && !mustCollapse) this.#updateFiguresKeepingOrder(before);
      else this.showLoadedRows(isOrderUnchanged && !mustCollapse);
      this.scrollTargetIndex ??= firstIndexAfterDrill(before.widgetData, widgetData);
      if (hasOtherSelection) this.#scrollToSelection();
      this.figureEntry.detachDraftIfCellGone();
      return;
    }
    if (grouping.hasGroupingChanged) this.rowExpansion.reloadRegroupedRows(grouping);
    if (this.selection.updateIfMemberChanged(before.widgetData)) this.#scrollToSelection();
  };

  /**
   * Whether the grid still shows the same members. After a change of the filters, their number is different,
   * or all of them are new.
   */
  #hasSameMembers({ gridData: before }: GridStateValue): boolean {
    const { gridData } = this.state;
    if (countRows(gridData) !== countRows(before)) return false;
    if (this.#hasMembersInColumns)
      return compareStructural(listColumnIds(gridData), listColumnIds(before));
    // After a change of the filters, the server sends the first rows. These are later rows, so any new
    // members are here because entered figures have changed the order.
    if (this.rowLoader.loadedRows.first > 0) return true;
    // Also compare with the rows of the previous answer, because the entered figures may have moved all
    // visible members to other pages.
    const shown = this.rows.lines.map(({ key }) => key);
    const known = new Set([...shown, ...before.records.map(rowKeyOf)]);
    return gridData.records.some((row) => known.has(rowKeyOf(row)));
  }

  /**
   * Updates the figures, but leaves the members in their positions. The server may sort them by the entered
   * figures, but the user must find the next member where it was.
   */
  #updateFiguresKeepingOrder({ gridData }: GridStateValue): void {
    this.rows.markOutdated();
    this.rows.updateRowsKeepingOrder(this.rowLoader.loadedRows);
    if (this.#hasMembersInColumns) this.columns.frozenDefs ??= gridData.columnDefs;
  }

  get #hasMembersInColumns(): boolean {
    return memberSideOf(this, "dateTime") === "column";
  }

  /** Makes the view scroll to the selected member, if that is among the current rows. */
  #scrollToSelection(): void {
    this.scrollTargetIndex = this.selection.findSelectedIndex() ?? this.scrollTargetIndex;
  }
}

/**
 * Returns the ids in alphabetical order, because the order of the columns doesn't matter when two grids are
 * compared.
 */
function listColumnIds({ columnDefs }: GridData): readonly string[] {
  return flattenColumns(columnDefs)
    .map(({ colId }) => colId)
    .toSorted();
}

/** Returns 0 if the user has drilled into a member, so that the view starts at the first row. */
function firstIndexAfterDrill(
  before: WidgetData,
  { groupingLevels }: WidgetData,
): number | undefined {
  return hasFirstLevelChanged(before.groupingLevels, groupingLevels) ? 0 : undefined;
}

function countRows({ pageData, records }: GridData): number {
  return pageData?.totalRecords ?? records.length;
}
