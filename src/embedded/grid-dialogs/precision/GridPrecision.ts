import { observeFields } from "../../../shared/core/observeFields.ts";
import { readAmount } from "../../../shared/core/readers.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { addressOf, requestFields } from "../../host/request.ts";
import { forChanged, showWidget } from "../../host/widgets.ts";
import { Exchange } from "../../window/Exchange.ts";

/** Lets the server choose the number of decimal places. */
export const DEFAULT_PRECISION = -1;
const MOST_PLACES = 15;

export const PRECISIONS: readonly number[] = Array.from(
  { length: MOST_PLACES - DEFAULT_PRECISION + 1 },
  (_, index) => index + DEFAULT_PRECISION,
);

export interface PrecisionTarget {
  readonly widgetId: WidgetId;
  readonly dataIndex: string;
  readonly dashboardSid: string;
  /** The current number, if the caller knows it. It is not loaded then. */
  readonly cachedValue?: number | undefined;
}

/** The number of decimal places in a column of a grid. */
export class GridPrecision {
  /** Undefined until it has loaded. */
  precision: number | undefined;
  readonly exchange: Exchange;
  readonly #target: PrecisionTarget;

  constructor(target: PrecisionTarget) {
    this.#target = target;
    this.precision = target.cachedValue;
    this.exchange = new Exchange(
      this.precision === undefined ? (signal) => this.#read(signal) : undefined,
    );
    observeFields(this);
  }

  choose(precision: number): void {
    this.precision = precision;
  }

  save(): Promise<boolean> {
    return this.exchange.save(async () => {
      const body = { roundPrecision: this.precision ?? null };
      const asked = this.#ask({ method: "POST", body });
      const answer = await forChanged(this.#target, asked);
      showWidget(answer?.widget);
    });
  }

  async #read(signal: AbortSignal): Promise<void> {
    const { precision } = await this.#ask({ signal });
    this.precision = readAmount(precision) ?? DEFAULT_PRECISION;
  }

  #ask(options: Parameters<typeof requestFields>[1]) {
    const { widgetId, dataIndex, dashboardSid } = this.#target;
    const address = addressOf("api", "widget", widgetId, "param", dataIndex, "precision");
    return requestFields(address, { headers: { dashboardSid }, ...options });
  }
}
