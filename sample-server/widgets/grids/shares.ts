import { calculateMeasure, type FigureRow } from "../../company/query.ts";
import type { GridRecord } from "../gridRecords.ts";
import type { WidgetView } from "../WidgetView.ts";

/** The column with a member's share of the one above it. Only rows on lower levels have it. */
const COLUMN = "share_of_parent";

export function listShareColumns(view: WidgetView) {
  const [measure] = view.measures;
  if (!hasShares(view)) return [];
  const text = `Share of ${measure.name}`;
  return [
    { dataIndex: COLUMN, text, groupBy: undefined, headerType: "measureField", align: "right" },
  ];
}

export function describeShareCell(view: WidgetView, part: FigureRow, whole: FigureRow): GridRecord {
  const [measure] = view.measures;
  const percent = (100 * calculateMeasure(part, measure)) / calculateMeasure(whole, measure);
  if (!hasShares(view) || !Number.isFinite(percent)) return {};
  return { [COLUMN]: `${percent.toFixed(1)}%` };
}

function hasShares({ features, widget }: WidgetView): boolean {
  return features.showsShares === true && widget.type !== "dimensionexception";
}
