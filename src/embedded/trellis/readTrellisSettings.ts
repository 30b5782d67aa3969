import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readNumber, readText } from "../../shared/core/readers.ts";

/** How a widget arranges its small charts. */
export interface TrellisSettings {
  readonly rows: number;
  readonly columns: number;
  readonly hasSharedLegend: boolean;
  readonly hasOwnLegends: boolean;
  /** All charts in a row have the same scale, so its values are only shown once. */
  readonly hasSharedLabels: boolean;
  readonly hasSharedTooltips: boolean;
  readonly hasMatchingCategories: boolean;
  readonly isInverted: boolean;
  readonly hasBorder: boolean;
  /** In pixels. */
  readonly spacing: number;
  readonly headerStyle: string;
  /** Undefined if the server sends no styles. */
  readonly style: string | undefined;
}

const MIN_OWN_SPACING = 10;
const MIN_SPACING = 7;

export function readTrellisSettings(
  trellisChart: JsonObject,
  properties: JsonObject,
): TrellisSettings {
  const config = toObject(properties.trellisChartConfig ?? trellisChart.trellisChartConfig);
  const { rows, columns } = toObject(config.trellisSetup);
  const { trellisStyle, headerCSS, spacing, showBorder } = toObject(config.trellisStyling);
  const { hasTooManyYAxis } = toObject(trellisChart.trellisAxisManagement);
  const { hideLegend, hideYAxis, isChartInverted, enableSharedTooltips } = properties;
  const ownSpacing = readNumber(spacing) ?? 0;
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
    spacing: ownSpacing < MIN_OWN_SPACING && !config.enableSharedLegend ? MIN_SPACING : ownSpacing,
    headerStyle: readText(headerCSS) ?? "",
    style: config.trellisStyling ? (readText(trellisStyle) ?? "") : undefined,
  };
}

function readCount(value: unknown): number {
  return Math.max(1, Math.floor(readNumber(value) ?? 1));
}
