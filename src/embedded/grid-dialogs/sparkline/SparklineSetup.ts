import { narrow } from "../../../shared/core/numbers.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { extras } from "../../host/extras.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { changeWidget } from "../../host/widgets.ts";
import { Exchange } from "../../window/Exchange.ts";
import {
  ANALYSIS,
  RESOLUTION,
  readSparklineOptions,
  type SparklineOptions,
} from "./sparklineOptions.ts";

export interface SparklineTarget {
  readonly widgetId: WidgetId;
  readonly dashboardSid: string;
  readonly dataIndex: string;
}

/** How a measure is drawn as a small trend in each row. */
export class SparklineSetup {
  readonly exchange = new Exchange();
  options: SparklineOptions;
  /** As it is typed: "5," is on the way to "5,50". */
  domainText: string;
  readonly #target: SparklineTarget;
  /** As it was given. */
  readonly #domain: SparklineOptions["valueAxisDomain"];

  constructor(target: SparklineTarget, options?: unknown) {
    this.#target = target;
    this.options = readSparklineOptions(options);
    this.#domain = this.options.valueAxisDomain;
    this.domainText = this.#domain.join(",");
    observeFields(this);
  }

  get isTimeSeries(): boolean {
    return this.options.analysisType === ANALYSIS.timeSeries;
  }

  get hasPeriodTable(): boolean {
    return this.isTimeSeries && this.options.resolution === RESOLUTION.period;
  }

  get isDomainValid(): boolean {
    const ends = this.options.valueAxisDomain;
    return ends.length <= 2 && ends.every((end) => end === null || Number.isFinite(end));
  }

  change(change: Partial<SparklineOptions>): void {
    this.options = { ...this.options, ...change };
  }

  changeLabels(change: Partial<SparklineOptions["labelOptions"]>): void {
    this.change({ labelOptions: { ...this.options.labelOptions, ...change } });
  }

  /** An empty part counts as 0, unless it was empty from the start. */
  changeDomain(text: string): void {
    this.domainText = text;
    const valueAxisDomain = narrow(text)
      .split(",")
      .map((end, index) =>
        end.trim() === "" && this.#domain[index] === null ? null : Number(end),
      );
    this.change({ valueAxisDomain });
  }

  /** An empty field counts as 0. What is no number leaves it as it is. */
  changePeriodTable(text: string): void {
    const periodTableId = text.trim() === "" ? 0 : Number.parseInt(narrow(text), 10);
    if (!Number.isNaN(periodTableId)) this.change({ periodTableId });
  }

  async save(): Promise<boolean> {
    if (!this.isDomainValid) return false;
    const { widgetId, dashboardSid, dataIndex } = this.#target;
    const address = extras.sparkline(dashboardSid, widgetId, dataIndex);
    // Styles know the point alone, in whatever country somebody has written "1,5".
    const strokeWidth = narrow(this.options.strokeWidth).replace(",", ".");
    const body = { ...this.options, strokeWidth };
    return this.exchange.save(() => changeWidget(this.#target, address, body));
  }
}
