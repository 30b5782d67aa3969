import type { GridData, GridRow } from "../gridData.ts";

export interface GridRows {
  /** Rows that always stay in view, above the others. */
  readonly pinned: readonly GridRow[];
  readonly main: readonly GridRow[];
}

/**
 * Properties of a widget, with the names that servers use. The names with "Secondary" are for columns or, if
 * the columns are members, for rows.
 */
export interface SummarySettings {
  readonly hideGridAverages?: unknown;
  readonly hideGridTotals?: unknown;
  readonly hideGridSecondaryAverages?: unknown;
  readonly hideGridSecondaryTotals?: unknown;
  readonly displayAnyGridSummaryRow?: unknown;
}

export interface HiddenSummaries {
  readonly hidesAverages: boolean;
  readonly hidesTotals: boolean;
}

/** If the columns are members, the settings for rows apply to the columns, and the other way round. */
export function readHiddenSummaries(
  properties: SummarySettings,
  axis: "rows" | "columns",
  isSwapped: boolean,
): HiddenSummaries {
  if (axis === "rows" && showsAllSummaries(properties))
    return { hidesAverages: false, hidesTotals: false };
  const isFirst = (axis === "rows") !== isSwapped;
  const { hideGridAverages, hideGridTotals } = properties;
  const { hideGridSecondaryAverages, hideGridSecondaryTotals } = properties;
  return {
    hidesAverages: Boolean(isFirst ? hideGridAverages : hideGridSecondaryAverages),
    hidesTotals: Boolean(isFirst ? hideGridTotals : hideGridSecondaryTotals),
  };
}

function showsAllSummaries({ displayAnyGridSummaryRow }: SummarySettings): boolean {
  return displayAnyGridSummaryRow === true;
}

/**
 * Returns the visible rows. If `hasSeparateTotals`, the server sends all summary rows in `rowTotals`.
 * Otherwise, it sends only the visible ones, among the other rows.
 */
export function listVisibleRows(
  data: GridData,
  properties: SummarySettings,
  hasSeparateTotals: boolean,
): GridRows {
  const hiddenSummaries = readHiddenSummaries(properties, "rows", data.rowHeaders !== undefined);
  const isShown = (row: GridRow) =>
    showsAllSummaries(properties) || isSummaryShown(row, hiddenSummaries);
  const withTotals = ({ records, rowTotals }: Pick<GridData, "records" | "rowTotals">) =>
    hasSeparateTotals && rowTotals.length > 0
      ? [...records, ...rowTotals.filter(isShown)]
      : records;
  return { pinned: data.pinned ? withTotals(data.pinned) : [], main: withTotals(data) };
}

/** Summaries that are neither averages nor totals are only visible with `displayAnyGridSummaryRow`. */
function isSummaryShown(
  { rowId = "" }: GridRow,
  { hidesAverages, hidesTotals }: HiddenSummaries,
): boolean {
  return (rowId.includes("average") && !hidesAverages) || (rowId.includes("total") && !hidesTotals);
}

/** Whether this is a "more..." row, at the end of the grid or below an expanded member. */
export function isMoreRow({ headerId, rowType }: GridRow): boolean {
  return headerId === "more" || rowType === "more" || rowType === "expandedMore";
}

const SUMMARIES = /average|total|netcumulative|participation/;

export function isSummaryRow({ rowId, hostcode }: GridRow): boolean {
  return hostcode === undefined && rowId !== undefined && SUMMARIES.test(rowId);
}

/** Totals and averages are no members, so they can't be selected or expanded. */
export function isTotalOrAverage({ rowId }: GridRow): boolean {
  return rowId === "total" || rowId === "average";
}

/** Whether the row is a member of the first level. Members below it, summaries and "more..." rows are not. */
export function isFirstLevelMember(row: GridRow): boolean {
  return (row.groupBy ?? 1) === 1 && !isMoreRow(row) && !isSummaryRow(row);
}
