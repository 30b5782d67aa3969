import { type Company, listDimensions } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import type { DashboardContent } from "../dashboards/DashboardContent.ts";
import { describeDimension } from "../widgets/drills/selections.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";

/** Returns the dimensions by which the dashboard is filtered or grouped. */
export function listUsedDimensions(
  company: Company,
  content: DashboardContent,
): readonly Dimension[] {
  const { filters = [], widgets } = content;
  const grouped = widgets.filter(isDataWidget).flatMap(({ by = [] }) => by);
  const used = [...filters, ...grouped].map((id): Dimension => company.dimensions[id]);
  return listDimensions(company).filter((dimension) => used.includes(dimension));
}

/** Lists the keys and dimensions whose members can form a new collection. */
export function describeKeyDimensions(
  company: Company,
  dimensions: readonly Dimension[],
): readonly object[] {
  const keys = [...new Set(dimensions.map(({ key }) => key))].map((key) => {
    const { keyId, name } = company.dimensions[key];
    const own = dimensions.filter((dimension) => dimension.key === key);
    return {
      keyId,
      keyName: name,
      keyDescription: name,
      nodeType: "key",
      // Missing if the dashboard uses only the key itself.
      ...(own.some(({ dimId }) => dimId !== undefined) && {
        dimensions: own.map((dimension) => describeDimension(company, dimension)),
      }),
    };
  });
  const others = [
    { nodeType: "date", keyName: "Dates" },
    { nodeType: "equiv", keyName: "Prices" },
  ];
  return [...keys, ...others];
}
