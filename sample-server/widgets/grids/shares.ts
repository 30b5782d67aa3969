import { type Row, valueIn } from "../../company/query.ts";
import type { GridRecord } from "../records.ts";
import type { WidgetView } from "../view.ts";

/** What a member has of the one above it. Only rows below others have this column. */
const COLUMN = "share_of_parent";

export function describeShares({ features, measures: [measure] }: WidgetView) {
  if (!features.showsShares) return [];
  const text = `Share of ${measure.name}`;
  return [
    { dataIndex: COLUMN, text, groupBy: undefined, headerType: "measureField", align: "right" },
  ];
}

export function writeShareOf(
  { features, measures: [measure] }: WidgetView,
  part: Row,
  whole: Row,
): GridRecord {
  const percent = (100 * valueIn(part, measure)) / valueIn(whole, measure);
  if (!features.showsShares || !Number.isFinite(percent)) return {};
  return { [COLUMN]: `${percent.toFixed(1)}%` };
}
