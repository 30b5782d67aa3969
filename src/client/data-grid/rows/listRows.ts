import type { GridData, GridRow } from "../gridData.ts";

export interface GridRows {
  /** Shown in a band of their own that always stays in view. */
  readonly pinned: readonly GridRow[];
  readonly main: readonly GridRow[];
}

interface ServerRules {
  /** Summary rows come apart from the others. Else they are among them, chosen by the server. */
  readonly hasSeparateTotals: boolean;
  readonly showsAllSummaries: boolean;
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
  const isFirst = (along === "rows") !== isSwapped;
  const { hideGridAverages, hideGridTotals } = properties;
  const { hideGridSecondaryAverages, hideGridSecondaryTotals } = properties;
  return {
    hidesAverages: Boolean(isFirst ? hideGridAverages : hideGridSecondaryAverages),
    hidesTotals: Boolean(isFirst ? hideGridTotals : hideGridSecondaryTotals),
  };
}

export function listRows(
  data: GridData,
  properties: SummarySettings,
  rules: ServerRules,
): GridRows {
  const choice = readSummaryChoice(properties, "rows", data.rowHeaders !== undefined);
  const showsAll = rules.showsAllSummaries || properties.displayAnyGridSummaryRow === true;
  const withTotals = ({ records, rowTotals }: Pick<GridData, "records" | "rowTotals">) => {
    if (!rules.hasSeparateTotals || rowTotals.length === 0) return records;
    return [...records, ...rowTotals.filter((row) => showsAll || isWanted(row, choice))];
  };
  return { pinned: data.pinned ? withTotals(data.pinned) : [], main: withTotals(data) };
}

/** Any other kind of summary is shown only to those who want them all. */
function isWanted({ rowId = "" }: GridRow, { hidesAverages, hidesTotals }: SummaryChoice): boolean {
  return (rowId.includes("average") && !hidesAverages) || (rowId.includes("total") && !hidesTotals);
}

const SUMMARIES = /average|total|netcumulative|participation/;

export function isSummaryRow({ rowId, hostcode }: GridRow): boolean {
  return hostcode === undefined && rowId !== undefined && SUMMARIES.test(rowId);
}

/** The rows that hold no member: they can be neither chosen nor opened. */
export function isTotalOrAverage({ rowId }: GridRow): boolean {
  return rowId === "total" || rowId === "average";
}
