import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readAmount, readText } from "../../shared/core/readers.ts";

/** How a widget arranges its small charts, from what its record holds. */
export interface TrellisSettings {
  readonly rows: number;
  readonly columns: number;
  readonly hasSharedLegend: boolean;
  /** Each chart has a legend of its own. */
  readonly hasOwnLegends: boolean;
  /** The charts of a row have one scale, whose values are written once. */
  readonly hasSharedLabels: boolean;
  readonly hasSharedTooltips: boolean;
  readonly hasMatchingCategories: boolean;
  readonly isInverted: boolean;
  readonly hasBorder: boolean;
  /** In pixels. */
  readonly spacing: number;
  readonly headerStyle: string;
  /** Missing where the server says nothing of the looks. */
  readonly style: string | undefined;
}

const NARROW = 10;
const LEAST_SPACING = 7;

export function readTrellis(trellisChart: JsonObject, properties: JsonObject): TrellisSettings {
  const config = toObject(properties.trellisChartConfig ?? trellisChart.trellisChartConfig);
  const { rows, columns } = toObject(config.trellisSetup);
  const { trellisStyle, headerCSS, spacing, showBorder } = toObject(config.trellisStyling);
  const { hasTooManyYAxis } = toObject(trellisChart.trellisAxisManagement);
  const { hideLegend, hideYAxis, isChartInverted, enableSharedTooltips } = properties;
  const given = readAmount(spacing) ?? 0;
  return {
    rows: readCount(rows),
    columns: readCount(columns),
    hasSharedLegend: Boolean(config.enableSharedLegend) && !hideLegend,
    hasOwnLegends: !config.enableSharedLegend && !hideLegend,
    hasSharedLabels:
      Boolean(config.allYAxisLabelsSame) && !hasTooManyYAxis && !hideYAxis && !isChartInverted,
    hasSharedTooltips: Boolean(enableSharedTooltips),
    hasMatchingCategories: config.enableMatchingCategoriesDisabled !== true,
    isInverted: Boolean(isChartInverted),
    hasBorder: Boolean(showBorder),
    spacing: given < NARROW && !config.enableSharedLegend ? LEAST_SPACING : given,
    headerStyle: readText(headerCSS) ?? "",
    style: config.trellisStyling ? (readText(trellisStyle) ?? "") : undefined,
  };
}

function readCount(value: unknown): number {
  return Math.max(1, Math.floor(readAmount(value) ?? 1));
}
