import { type Row, valueIn } from "../../company/query.ts";
import type { GridRecord } from "../records.ts";
import type { WidgetView } from "../view.ts";

/** The column with a member's share of the one above it. Only rows on lower levels have it. */
const COLUMN = "share_of_parent";

export function describeShares(view: WidgetView) {
  const [measure] = view.measures;
  if (!hasShares(view)) return [];
  const text = `Share of ${measure.name}`;
  return [
    { dataIndex: COLUMN, text, groupBy: undefined, headerType: "measureField", align: "right" },
  ];
}

export function writeShareOf(view: WidgetView, part: Row, whole: Row): GridRecord {
  const [measure] = view.measures;
  const percent = (100 * valueIn(part, measure)) / valueIn(whole, measure);
  if (!hasShares(view) || !Number.isFinite(percent)) return {};
  return { [COLUMN]: `${percent.toFixed(1)}%` };
}

function hasShares({ features, widget }: WidgetView): boolean {
  return features.showsShares === true && widget.type !== "dimensionexception";
}
