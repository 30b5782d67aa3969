import { removeColumns } from "./columns/addColumns.ts";
import {
  arrangeColumns,
  type ColumnBand,
  withoutHiddenSummaries,
} from "./columns/arrangeColumns.ts";
import { arrangeRowHeaders, type RowHeaderTable } from "./columns/arrangeRowHeaders.ts";
import { type ColumnSize, type MeasureText, measureGroupHeader } from "./columns/columnWidths.ts";
import { type GridData, type GridRow, type HeaderNode, listLeafHeaders } from "./gridData.ts";
import { alignRowsWithHeaders } from "./rows/alignRowsWithHeaders.ts";
import { type GridRows, readHiddenSummaries, type SummarySettings } from "./rows/listRows.ts";
import { ROW_HEIGHT } from "./sizes.ts";

const HEADER_HEIGHT = 40;
const GROUP_HEIGHT = 24;
const GROUP_LINE_HEIGHT = 15;
const HEADER_HEIGHT_BELOW_GROUPS = 32;
/** The largest share of the grid's width that can stay at the left edge while the rest scrolls. */
const MAX_LOCKED_SHARE = 0.6;
/** The smallest share of the grid's width for names, even if no figure fits beside them. */
const MIN_NAMES_SHARE = 0.4;

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The positions and sizes of everything in a grid, in pixels. */
export interface DataGridLayout {
  readonly rows: GridRows;
  readonly headerHeight: number;
  /**
   * The height of the headers above groups of columns. It is a part of `headerHeight`, and 0 without groups.
   */
  readonly groupHeight: number;
  readonly main: ColumnBand;
  /** The column of names, if it stays at the left edge. */
  readonly locked: ColumnBand | undefined;
  readonly rowHeaders: RowHeaderTable | undefined;
  /** The columns of pinned members. Only set if the columns are members. */
  readonly pinnedColumns: ColumnBand | undefined;
  /**
   * The height of the pinned rows or, if the columns are members, the width of the pinned columns. If they
   * need more room, they scroll separately.
   */
  readonly pinnedExtent: number;
  /**
   * The width of everything at the left edge: the names or, if the columns are members, the row headers and
   * pinned columns.
   */
  readonly leadWidth: number;
  /**
   * How much of `leadWidth` always stays at the left edge. The rest scrolls out of view together with the
   * figures.
   */
  readonly stuckWidth: number;
}

export interface LayoutSource {
  readonly gridData: GridData;
  readonly rows: GridRows;
  readonly columnSizes: ReadonlyMap<string, ColumnSize>;
  readonly containerSize: Size;
  readonly properties: SummarySettings;
  /** Whether names stay at the left edge. With "auto", they do if there is enough room. */
  readonly lockColumn: "on" | "auto" | "off";
  readonly measure: MeasureText;
}

export function createLayout(source: LayoutSource): DataGridLayout {
  const { gridData, properties, columnSizes } = source;
  const isSwapped = gridData.rowHeaders !== undefined;
  const hiddenSummaries = readHiddenSummaries(properties, "columns", isSwapped);
  const headers = withoutHiddenSummaries(gridData.columns, hiddenSummaries);
  return isSwapped
    ? createSwappedLayout(source, arrangeColumns(headers, columnSizes))
    : createRegularLayout(source, headers);
}

function createRegularLayout(source: LayoutSource, headers: readonly HeaderNode[]): DataGridLayout {
  const { containerSize, rows } = source;
  const [members, others] = splitNamesAndFigures(headers);
  const isLocked = members.length > 0 && shouldLockColumn(source);
  const sizes = shortenNames(source, others, isLocked ? MAX_LOCKED_SHARE : 1);
  const locked = isLocked ? arrangeColumns(members, sizes) : undefined;
  const main = arrangeColumns(isLocked ? others : headers, sizes);
  const header = measureHeader([main, locked], source.measure);
  const room = (containerSize.height - header.headerHeight) / 2;
  return {
    ...header,
    rows,
    main,
    locked,
    rowHeaders: undefined,
    pinnedColumns: undefined,
    pinnedExtent: Math.max(0, Math.min(rows.pinned.length * ROW_HEIGHT, room)),
    leadWidth: locked?.width ?? 0,
    stuckWidth: locked?.width ?? 0,
  };
}

function createSwappedLayout(source: LayoutSource, main: ColumnBand): DataGridLayout {
  const { gridData, rows, columnSizes, containerSize, properties, measure } = source;
  const hiddenRowSummaries = readHiddenSummaries(properties, "rows", true);
  const { rowHeaders: nodes = [], byName = "", pinned } = gridData;
  const widest = Math.max(...main.columns.map(({ width }) => width), 0);
  const maxStuckWidth = Math.max(
    containerSize.width * MAX_LOCKED_SHARE,
    containerSize.width - widest,
  );
  const rowHeaders = arrangeRowHeaders(nodes, hiddenRowSummaries, byName, measure, maxStuckWidth);
  const headerIds = rowHeaders.headers.flatMap(({ id, isGroup }) => (isGroup ? [] : [id]));
  const isShown = ({ rowId = "" }: GridRow) => !rowHeaders.hiddenRows.has(rowId);
  const arrange = (band: readonly GridRow[]) =>
    alignRowsWithHeaders(band.filter(isShown), headerIds);
  const hiddenColumnSummaries = readHiddenSummaries(properties, "columns", true);
  const pinnedColumns =
    pinned &&
    arrangeColumns(withoutHiddenSummaries(pinned.columns, hiddenColumnSummaries), columnSizes);
  // At least one column must be completely visible, because a figure that is cut off looks like another
  // figure.
  const narrowest = pinnedColumns?.columns[0]?.width ?? 0;
  const room = Math.max(narrowest, (containerSize.width - rowHeaders.width) / 2);
  const pinnedExtent = Math.min(pinnedColumns?.width ?? 0, room);
  const leadWidth = rowHeaders.width + pinnedExtent;
  return {
    ...measureHeader([main, pinnedColumns], measure),
    rows: { main: arrange(rows.main), pinned: arrange(rows.pinned) },
    main,
    locked: undefined,
    rowHeaders,
    pinnedColumns,
    pinnedExtent,
    leadWidth,
    stuckWidth: Math.min(leadWidth, maxStuckWidth),
  };
}

/** Whether names stay at the left edge. Never with expanded rows, whose names need several columns. */
function shouldLockColumn({ rows, columnSizes, containerSize, lockColumn }: LayoutSource): boolean {
  if (lockColumn === "off" || [...rows.pinned, ...rows.main].some((row) => row.isExpanded)) {
    return false;
  }
  const width = columnSizes.get("member")?.width ?? 0;
  return lockColumn === "on" || containerSize.width * MAX_LOCKED_SHARE > width;
}

/** Shortens names if they would leave no room for the first figure beside them. */
function shortenNames(
  { columnSizes, containerSize }: LayoutSource,
  figures: readonly HeaderNode[],
  maxShare: number,
): ReadonlyMap<string, ColumnSize> {
  const { width = 0, hasIcons = false } = columnSizes.get("member") ?? {};
  const [first] = listLeafHeaders(figures);
  const besideFigure = containerSize.width - (columnSizes.get(first?.dataIndex ?? "")?.width ?? 0);
  const minWidth = containerSize.width * MIN_NAMES_SHARE;
  const maxWidth = Math.floor(
    Math.min(Math.max(besideFigure, minWidth), containerSize.width * maxShare),
  );
  if (width <= maxWidth) return columnSizes;
  return new Map(columnSizes).set("member", {
    width: maxWidth,
    hasIcons,
    canOverflow: true,
    hasShortenedNames: true,
  });
}

function splitNamesAndFigures(headers: readonly HeaderNode[]) {
  const names = listLeafHeaders(headers).map(({ dataIndex = "" }) => dataIndex);
  const others = new Set(names.filter((name) => name !== "member"));
  return [removeColumns(headers, others), removeColumns(headers, new Set(["member"]))] as const;
}

function measureHeader(bands: readonly (ColumnBand | undefined)[], measure: MeasureText) {
  const groups = bands.flatMap((band) => band?.groups ?? []);
  if (groups.length === 0) return { groupHeight: 0, headerHeight: HEADER_HEIGHT };
  const isLong = groups.some(({ text, width }) => measureGroupHeader(text, measure) > width);
  const groupHeight = GROUP_HEIGHT + (isLong ? GROUP_LINE_HEIGHT : 0);
  return { groupHeight, headerHeight: groupHeight + HEADER_HEIGHT_BELOW_GROUPS };
}
