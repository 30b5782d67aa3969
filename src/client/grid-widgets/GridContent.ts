import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { OwnedValue } from "../../shared/core/OwnedValue.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readNumber } from "../../shared/core/readers.ts";
import type { GridColumn } from "../data-grid/columns/arrangeColumns.ts";
import {
  type ColumnSize,
  calculateColumnWidths,
  type MeasureText,
} from "../data-grid/columns/columnWidths.ts";
import { findHeader } from "../data-grid/columns/findHeader.ts";
import type { GridModel } from "../data-grid/GridModel.ts";
import type { GridData, GridRow, HeaderDescriptor, SortInfo } from "../data-grid/gridData.ts";
import { createLayout, type DataGridLayout, type Size } from "../data-grid/layout.ts";
import {
  type GridRows,
  isFirstLevelMember,
  isSummaryRow,
  isTotalOrAverage,
  listVisibleRows,
  type SummarySettings,
} from "../data-grid/rows/listRows.ts";
import { decodePath, type MemberPath } from "../data-grid/rows/memberPaths.ts";
import { haveSameParent, RowSelection } from "../data-grid/rows/RowSelection.ts";
import { SavedScrollPositions } from "../data-grid/SavedScrollPositions.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor, WidgetHost } from "../widgets/WidgetHost.ts";
import type { WidgetProperties } from "../widgets/WidgetProperties.ts";
import { ColumnSort } from "./ColumnSort.ts";
import { findFocusedRow, isFocusOnColumn } from "./focusIndex.ts";
import { GridRequests } from "./GridRequests.ts";
import { canOpenAsWidget, getRowMember } from "./getRowMember.ts";
import { RowExpansion } from "./RowExpansion.ts";

const ROWS_PER_REQUEST = 50;
/** With more rows than this, measuring all texts would delay the grid. */
const MANY_ROWS = 1000;
/**
 * The largest share of the grid's width that a header can take. Longer headers would push figures out of
 * view.
 */
const MAX_HEADER_SHARE = 0.5;
/** Headers can always take this width, which is enough for "Gross Profit %". */
const USUAL_HEADER_PX = 160;

/**
 * The state of a grid widget: what it shows, and what users can do with it. It exists as long as the widget,
 * so rows stay expanded while the widget shows its chart.
 */
export class GridContent implements GridModel {
  readonly #widget: Widget;
  readonly #host: WidgetHost;
  readonly #requests: GridRequests;
  readonly #expansion: RowExpansion;
  readonly #sort: ColumnSort;
  /** Measures texts. The view replaces this function, because only the view knows the fonts. */
  measureText: MeasureText = ({ length }) => length;
  /** The focused row, if its event was fired since the last answer of the server. */
  readonly #reportedRow = new OwnedValue<GridRow>(() => this.serverGrid);
  readonly selection: RowSelection;
  readonly scrollPositions: SavedScrollPositions;
  containerSize: Size = { width: 0, height: 0 };
  /**
   * Whether columns out of view are also measured by all their rows. At first, this is only done for small
   * grids, so that large ones appear sooner.
   */
  measuresAllRows = false;
  /** The width that the server's style sheet adds to each column, in pixels. */
  extraColumnWidth = 0;

  constructor(widget: Widget, host: WidgetHost) {
    this.#widget = widget;
    this.#host = host;
    this.scrollPositions = new SavedScrollPositions(host.gridScrollPositions, widget.id);
    this.#requests = new GridRequests(widget, host);
    this.#expansion = new RowExpansion(widget, host, this.#requests);
    this.#sort = new ColumnSort(widget, this.#requests, () => this.gridData);
    observeFields(this, { selection: false });
    this.selection = new RowSelection(this);
  }

  get title(): string {
    return this.#widget.title;
  }

  get isScattergram(): boolean {
    return this.#widget.kind === "scattergram";
  }

  /** The grid as the server has sent it. */
  get serverGrid(): JsonObject | undefined {
    return this.#expansion.serverGrid;
  }

  get gridData(): GridData {
    return this.#expansion.gridData;
  }

  get rows(): GridRows {
    const hasSeparateTotals = this.#host.features.hasFeature("rowTotalsSeparate");
    return listVisibleRows(this.gridData, this.#summarySettings, hasSeparateTotals);
  }

  get columnSizes(): ReadonlyMap<string, ColumnSize> {
    const { columns, pinned } = this.gridData;
    const headers = [...(pinned?.columns ?? []), ...columns];
    const records = [...this.rows.pinned, ...this.rows.main];
    const areAllRowsMeasured =
      records.length < MANY_ROWS || this.measuresAllRows || this.#isColumnFocused;
    const { width } = this.containerSize;
    return calculateColumnWidths(headers, records, this.measureText, {
      extraWidth: this.extraColumnWidth,
      fullyMeasuredWidth: areAllRowsMeasured ? undefined : width,
      maxHeaderWidth: Math.max(width * MAX_HEADER_SHARE, USUAL_HEADER_PX),
    });
  }

  get layout(): DataGridLayout {
    const { gridData, rows, columnSizes, containerSize } = this;
    return createLayout({
      gridData,
      rows,
      columnSizes,
      containerSize,
      properties: this.#summarySettings,
      lockColumn: this.#host.user.lockColumn,
      measure: this.measureText,
    });
  }

  get supportsRowExpansion(): boolean {
    return this.#host.features.hasFeature("gridExpansion");
  }

  get sortInfo(): SortInfo | undefined {
    return this.#sort.sortInfo;
  }

  /**
   * Returns a function that recognises totals and other summary rows. If the grid has row headers, the ids of
   * rows come from these, such as "totalvisits", so only exact names count.
   */
  get isSummary(): (row: GridRow) => boolean {
    return this.gridData.rowHeaders ? isTotalOrAverage : isSummaryRow;
  }

  /** The row of the member that the server has focused, for example after a search. */
  get focusedRow(): GridRow | undefined {
    if (this.#focusIndex < 0 || isFocusOnColumn(this.#properties)) return undefined;
    return findFocusedRow(this.rows.main, this.#focusIndex, this.supportsRowExpansion);
  }

  /** The `dataIndex` of the column that the server has focused. Undefined if the server has focused a row. */
  get focusedColumn(): string | undefined {
    return this.#isColumnFocused ? this.#columns[this.#focusIndex]?.dataIndex : undefined;
  }

  setExtraColumnWidth(extraWidth: number): void {
    this.extraColumnWidth = extraWidth;
  }

  resize(size: Size): void {
    const { width, height } = this.containerSize;
    if (size.width !== width || size.height !== height) this.containerSize = size;
  }

  requestSort(column: HeaderDescriptor, direction: SortInfo["direction"]): Promise<void> {
    return this.#sort.requestSort(column, direction);
  }

  onHeaderTap(id: string, anchor: Anchor, isRowHeader = false): void {
    const found = findHeader(id, isRowHeader, this.layout, this.gridData);
    if (!found) return;
    const { header, menu } = found;
    const direction = this.getNextSortDirection(id, isRowHeader);
    // If the menu has no usable items, the tap sorts the grid instead.
    const hasMenu = menu.some((name) => name !== "sort" || direction);
    if (hasMenu && !this.#host.isReadOnly) {
      this.#host.events.fireEvent(
        "headertap",
        this.#widget,
        { ...header, id, isOfRow: isRowHeader },
        anchor,
      );
    } else if (direction) {
      void this.requestSort(header, direction);
    }
  }

  /**
   * Returns the sort direction that a tap on this header requests, or undefined if its values can't be
   * sorted.
   */
  getNextSortDirection(headerId: string, isRowHeader = false): SortInfo["direction"] | undefined {
    // Sorting needs the server, and would discard the user's selection.
    if (this.#host.isReadOnly || this.#host.disabledActions.drilling) return undefined;
    const { canSort, header } = findHeader(headerId, isRowHeader, this.layout, this.gridData) ?? {};
    return canSort ? this.#sort.nextDirectionFor([headerId, header?.dataIndex]) : undefined;
  }

  /**
   * Requests the current rows again, together with the next 50. After a failure, the next answer about this
   * grid contains them.
   */
  async loadMoreRows(): Promise<void> {
    if (this.#requests.isWaiting) return;
    // After a search for a member far down the list, there are more rows than `getPageSize` returns.
    const shownCount = this.rows.main.filter(isFirstLevelMember).length;
    const pageSize = Math.max(this.getPageSize() ?? 0, shownCount) + ROWS_PER_REQUEST;
    const fullWidgetRefresh = !this.#host.features.hasFeature("lazyLoading") || undefined;
    this.#host.parameters.updateWidgetParameter(this.#widget.id, "gridPageSize", pageSize);
    const fields = { includeFilters: false, fullWidgetRefresh };
    const mergeOptions = { treatsMessageAsFailure: true };
    await this.selection.preserveDuring(() => this.#requests.send({ fields, mergeOptions }));
  }

  getPageSize(): number | undefined {
    const { gridPaging, keyPaging } = this.#properties;
    const paging =
      this.#widget.showsKeyMembers && keyPaging ? toObject(keyPaging).gridPaging : gridPaging;
    const { pageSize } = toObject(paging);
    return readNumber(pageSize);
  }

  /** Loads the rows below these members. Returns false after a failure. */
  expandRows(paths: readonly MemberPath[]): Promise<boolean> {
    return this.#expansion.expandRows(paths);
  }

  collapseRows(paths: readonly MemberPath[]): void {
    this.#expansion.collapseRows(paths);
  }

  onRowTap(row: GridRow, anchor: Anchor, arrow?: "plus" | "minus"): void {
    if (!this.#respondsToTaps) return;
    const isSelected = this.selection.isSelected(row);
    if (this.selection.isMultiple && row.hostcode) this.setRowSelected(row, !isSelected);
    else if (arrow === "minus" || (arrow && this.#expansion.canExpand(row))) {
      this.#toggleRow(row, arrow);
    } else if (isSelected) this.setRowSelected(row, false);
    else this.#openPanelOrLoadRows(row, anchor);
  }

  /**
   * A long press starts the selection of several rows, which can then be drilled into together. Returns
   * whether this row can be selected.
   */
  onRowLongPress(row: GridRow): boolean {
    const canDrillDown = row.leaf === undefined ? this.#allowsDrillDown : !row.leaf;
    const { disabledActions, features, isReadOnly } = this.#host;
    const canStartSelection =
      !isReadOnly && (this.selection.isMultiple || !disabledActions.drilling);
    const hasActions = canStartSelection && features.hasFeature("drillIntoSelected");
    if (!hasActions || !canDrillDown || !this.#respondsToTaps) return false;
    const isSelected = this.selection.isMultiple && this.selection.isSelected(row);
    return this.setRowSelected(row, !isSelected, "MULTI");
  }

  /** Returns false if the row can't be selected. */
  setRowSelected(
    row: GridRow,
    isSelected: boolean,
    mode = this.selection.selectedKeys.mode,
  ): boolean {
    const isChanged = this.selection.setSelected(row, isSelected, mode);
    if (isChanged && mode === "MULTI") {
      this.#host.events.fireEvent("gridrowselected", this.#widget, row, isSelected);
    }
    return isChanged;
  }

  /**
   * Call when the grid is shown. Fires an event for the focused row, unless this was done since the last
   * answer of the server.
   */
  fireFocusedRowEvent(): void {
    const row = this.focusedRow;
    if (!row || this.#reportedRow.value) return;
    this.#reportedRow.value = row;
    this.#host.events.fireEvent("gridrowselected", this.#widget, row, true);
  }

  getSelectedRows(): readonly GridRow[] {
    const { main, pinned } = this.rows;
    return [...main, ...pinned].filter((row) => this.selection.isSelected(row));
  }

  /** Whether all selected rows are below the same member. Otherwise, they can't be drilled into together. */
  haveSelectedRowsSameParent(): boolean {
    return haveSameParent(this.getSelectedRows());
  }

  #toggleRow(row: GridRow, arrow: "plus" | "minus"): void {
    const path = decodePath(row.path);
    if (!path) return;
    if (arrow === "minus") this.collapseRows([path]);
    else void this.expandRows([path]);
  }

  #openPanelOrLoadRows(row: GridRow, anchor: Anchor): void {
    const { rowId, rowType, headerId = rowType } = row;
    if (rowType === "rest") return;
    if (headerId === "more") return void this.loadMoreRows();
    if (rowType === "expandedMore") return void this.#expansion.loadMoreRows(row, ROWS_PER_REQUEST);
    const isMember = ![rowId, rowType, headerId].includes("total");
    if (this.selection.isMultiple || !isMember) return;
    const canSpawn = this.#host.features.hasFeature("exceptionSpawning");
    const tapped = getRowMember(
      this.#widget,
      row,
      this.#columnsWithValues(row),
      this.gridData.keyDimensions,
      (column) => canSpawn && canOpenAsWidget(this.#widget, row, column),
    );
    this.#host.events.fireEvent("membertap", this.#widget, tapped, anchor);
  }

  /**
   * Returns the columns for which a row has values. If there are pinned columns, pinned rows only have values
   * for these.
   */
  #columnsWithValues(row: GridRow): readonly GridColumn[] {
    const { pinnedColumns, rows } = this.layout;
    return pinnedColumns && rows.pinned.includes(row) ? pinnedColumns.columns : this.#columns;
  }

  /** All columns, starting with the names of the members. */
  get #columns(): readonly GridColumn[] {
    const { locked, main } = this.layout;
    return [...(locked?.columns ?? []), ...main.columns];
  }

  /**
   * Whether a tap on a row has an effect. In a scattergram, the rows are points, not members, unless the
   * widget shows the members of a key.
   */
  get #respondsToTaps(): boolean {
    return !this.isScattergram || this.#widget.showsKeyMembers;
  }

  get #allowsDrillDown(): boolean {
    return this.#widget.context?.isDrillDownAllowed === true;
  }

  get #properties(): WidgetProperties {
    return this.#widget.properties ?? {};
  }

  /**
   * With the feature `alwaysShowGridTotalsAndAverages`, all summary rows are visible, whatever the widget's
   * properties say.
   */
  get #summarySettings(): SummarySettings {
    const isForced = this.#host.features.hasFeature("alwaysShowGridTotalsAndAverages");
    return isForced ? { ...this.#properties, displayAnyGridSummaryRow: true } : this.#properties;
  }

  get #isColumnFocused(): boolean {
    return this.#focusIndex >= 0 && isFocusOnColumn(this.#properties);
  }

  get #focusIndex(): number {
    const isFocusShown =
      !this.#properties.disableFocusHighlighting ||
      this.#host.features.hasFeature("usesNoFocusMember");
    return isFocusShown ? this.gridData.focusIndex : -1;
  }
}
