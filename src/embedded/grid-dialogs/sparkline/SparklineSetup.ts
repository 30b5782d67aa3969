import { toHalfWidthCharacters } from "../../../shared/core/numbers.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { optionalAddresses } from "../../host/optionalAddresses.ts";
import { changeWidget } from "../../host/widgets.ts";
import { DialogExchange } from "../../window/DialogExchange.ts";
import {
  ANALYSIS_TYPE,
  RESOLUTION,
  readSparklineOptions,
  type SparklineOptions,
} from "./sparklineOptions.ts";

export interface SparklineTarget {
  readonly widgetId: WidgetId;
  readonly dashboardSid: string;
  readonly dataIndex: string;
}

/**
 * The state of the dialog for a sparkline column, which shows the trend of a measure as a small chart in each
 * row.
 */
export class SparklineSetup {
  readonly exchange = new DialogExchange();
  options: SparklineOptions;
  /**
   * The minimum and maximum of the value axis as the user has typed them, such as "5,50". The text may be
   * incomplete.
   */
  axisRangeText: string;
  readonly #target: SparklineTarget;
  /** The minimum and maximum of the value axis when the dialog was opened. */
  readonly #initialAxisRange: SparklineOptions["valueAxisDomain"];

  constructor(target: SparklineTarget, options?: unknown) {
    this.#target = target;
    this.options = readSparklineOptions(options);
    this.#initialAxisRange = this.options.valueAxisDomain;
    this.axisRangeText = this.#initialAxisRange.join(",");
    observeFields(this);
  }

  get isTimeSeries(): boolean {
    return this.options.analysisType === ANALYSIS_TYPE.timeSeries;
  }

  get needsPeriodTable(): boolean {
    return this.isTimeSeries && this.options.resolution === RESOLUTION.period;
  }

  get isAxisRangeValid(): boolean {
    const ends = this.options.valueAxisDomain;
    return ends.length <= 2 && ends.every((end) => end === null || Number.isFinite(end));
  }

  changeOptions(change: Partial<SparklineOptions>): void {
    this.options = { ...this.options, ...change };
  }

  changeLabelOptions(change: Partial<SparklineOptions["labelOptions"]>): void {
    this.changeOptions({ labelOptions: { ...this.options.labelOptions, ...change } });
  }

  /**
   * Reads a minimum and maximum such as "5,50". A missing number counts as 0, or as automatic if it was
   * automatic when the dialog was opened.
   */
  setAxisRange(text: string): void {
    this.axisRangeText = text;
    const valueAxisDomain = toHalfWidthCharacters(text)
      .split(",")
      .map((end, index) =>
        end.trim() === "" && this.#initialAxisRange[index] === null ? null : Number(end),
      );
    this.changeOptions({ valueAxisDomain });
  }

  /** Reads the id from a field. An empty field counts as 0, and a text without a number is ignored. */
  setPeriodTableId(text: string): void {
    const periodTableId = text.trim() === "" ? 0 : Number.parseInt(toHalfWidthCharacters(text), 10);
    if (!Number.isNaN(periodTableId)) this.changeOptions({ periodTableId });
  }

  async save(): Promise<boolean> {
    if (!this.isAxisRangeValid) return false;
    const { widgetId, dashboardSid, dataIndex } = this.#target;
    const address = optionalAddresses.sparkline(dashboardSid, widgetId, dataIndex);
    // CSS only accepts a decimal point, but some users type "1,5".
    const strokeWidth = toHalfWidthCharacters(this.options.strokeWidth).replace(",", ".");
    const body = { ...this.options, strokeWidth };
    return this.exchange.save(() => changeWidget(this.#target, address, body));
  }
}
