import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  type Reader,
  readBoolean,
  readJsonObject,
  readLooseObject,
  readNumber,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import type { SparklineStyle } from "../../grid/state/serverGrid.ts";

/** What the points of a small chart are: periods or members. The numbers are those of the server. */
export const ANALYSIS_TYPE = { timeSeries: 0, groupBy: 1 } as const;

/** The length of the period for each point. The numbers are those of the server. */
export const RESOLUTION = { automatic: 0, daily: 1, weekly: 2, monthly: 3, period: 4 } as const;

export const SERIES_TYPES = ["area", "bar", "column", "line"] as const;

/** The options of a column with small charts: how they are drawn, and what their points are. */
export interface SparklineOptions extends Required<SparklineStyle> {
  readonly analysisType: number;
  readonly strokeWidth: string;
  readonly labelOptions: Required<NonNullable<SparklineStyle["labelOptions"]>>;
  readonly enableToolTips: boolean;
  /** `resolution` and `periodTableId` are only used if the points are periods. */
  readonly resolution?: number;
  readonly periodTableId?: number;
  /** `groupBy` and `pageSize` are only used if the points are members. */
  readonly groupBy?: JsonObject;
  readonly pageSize?: number;
}

const DEFAULT_OPTIONS: SparklineOptions = {
  analysisType: ANALYSIS_TYPE.timeSeries,
  sparklineSeriesType: "line",
  strokeColor: "#000000",
  fillColor: "#FFFFFF",
  strokeWidth: "1",
  valueAxisDomain: [0, 100],
  labelOptions: { enabled: false, color: "#000000", labelFormatter: "", placement: "top" },
  enableToolTips: true,
};

const TIME_SERIES_DEFAULTS = { resolution: RESOLUTION.automatic, periodTableId: 0 };
const GROUP_BY_DEFAULTS = { groupBy: {}, pageSize: 10 };

const readDomain: Reader<SparklineOptions["valueAxisDomain"]> = (data) =>
  Array.isArray(data) ? data.map((end) => readNumber(end) ?? null) : undefined;
const readLabels = readLooseObject<SparklineOptions["labelOptions"]>({
  enabled: readBoolean,
  color: readText,
  labelFormatter: readText,
  placement: readText,
});
const readFields = readLooseObject<Partial<SparklineOptions>>({
  analysisType: readNumber,
  sparklineSeriesType: readText,
  strokeColor: readText,
  fillColor: readText,
  strokeWidth: readTextOrNumber,
  valueAxisDomain: readDomain,
  labelOptions: readLabels,
  enableToolTips: readBoolean,
  resolution: readNumber,
  periodTableId: readNumber,
  groupBy: readJsonObject,
  pageSize: readNumber,
});

/**
 * Reads the options of a sparkline column. Missing ones get default values, which depend on what the points
 * are.
 */
export function readSparklineOptions(options: unknown): SparklineOptions {
  const columnOptions = readFields(toObject(options)) ?? {};
  const typeDefaults =
    columnOptions.analysisType === ANALYSIS_TYPE.groupBy ? GROUP_BY_DEFAULTS : TIME_SERIES_DEFAULTS;
  const labelOptions = { ...DEFAULT_OPTIONS.labelOptions, ...columnOptions.labelOptions };
  return { ...DEFAULT_OPTIONS, ...typeDefaults, ...columnOptions, labelOptions };
}
