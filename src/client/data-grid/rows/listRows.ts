import type { GridData, GridRow } from "../gridData.ts";

export interface GridRows {
  /** Shown in a band of their own that always stays in view. */
  readonly pinned: readonly GridRow[];
  readonly main: readonly GridRow[];
}

/** As the server knows them. Those for "secondary" ones are about columns. */
export interface SummarySettings {
  readonly hideGridAverages?: unknown;
  readonly hideGridTotals?: unknown;
  readonly hideGridSecondaryAverages?: unknown;
  readonly hideGridSecondaryTotals?: unknown;
  /** Shows all summary rows. */
  readonly displayAnyGridSummaryRow?: unknown;
}

/** Which summary columns or rows a user has chosen to see. */
export interface SummaryChoice {
  readonly hidesAverages: boolean;
  readonly hidesTotals: boolean;
}

/** The two settings swap their meaning when members and measures change places. */
export function readSummaryChoice(
  properties: SummarySettings,
  along: "rows" | "columns",
  isSwapped: boolean,
): SummaryChoice {
  if (along === "rows" && showsAll(properties)) return { hidesAverages: false, hidesTotals: false };
  const isFirst = (along === "rows") !== isSwapped;
  const { hideGridAverages, hideGridTotals } = properties;
  const { hideGridSecondaryAverages, hideGridSecondaryTotals } = properties;
  return {
    hidesAverages: Boolean(isFirst ? hideGridAverages : hideGridSecondaryAverages),
    hidesTotals: Boolean(isFirst ? hideGridTotals : hideGridSecondaryTotals),
  };
}

function showsAll({ displayAnyGridSummaryRow }: SummarySettings): boolean {
  return displayAnyGridSummaryRow === true;
}

/** Summary rows may come apart from the others. Else they are among them, chosen by the server. */
export function listRows(
  data: GridData,
  properties: SummarySettings,
  hasSeparateTotals: boolean,
): GridRows {
  const choice = readSummaryChoice(properties, "rows", data.rowHeaders !== undefined);
  const isShown = (row: GridRow) => showsAll(properties) || isWanted(row, choice);
  const withTotals = ({ records, rowTotals }: Pick<GridData, "records" | "rowTotals">) =>
    hasSeparateTotals && rowTotals.length > 0
      ? [...records, ...rowTotals.filter(isShown)]
      : records;
  return { pinned: data.pinned ? withTotals(data.pinned) : [], main: withTotals(data) };
}

/** Any other kind of summary is shown only to those who want them all. */
function isWanted({ rowId = "" }: GridRow, { hidesAverages, hidesTotals }: SummaryChoice): boolean {
  return (rowId.includes("average") && !hidesAverages) || (rowId.includes("total") && !hidesTotals);
}

/** In place of more members, among all or below one. */
export function asksForMore({ headerId, rowType }: GridRow): boolean {
  return headerId === "more" || rowType === "more" || rowType === "expandedMore";
}

const SUMMARIES = /average|total|netcumulative|participation/;

export function isSummaryRow({ rowId, hostcode }: GridRow): boolean {
  return hostcode === undefined && rowId !== undefined && SUMMARIES.test(rowId);
}

/** The rows that hold no member: they can be neither chosen nor opened. */
export function isTotalOrAverage({ rowId }: GridRow): boolean {
  return rowId === "total" || rowId === "average";
}

/** It is one of the members that the grid lists, and neither below one nor in place of several. */
export function isOfFirstLevel(row: GridRow): boolean {
  return (row.groupBy ?? 1) === 1 && !asksForMore(row) && !isSummaryRow(row);
}
