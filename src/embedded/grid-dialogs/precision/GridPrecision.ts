import { observeFields } from "../../../shared/core/observeFields.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { buildServerAddress, requestObject } from "../../host/request.ts";
import { applyWidgetAnswer, trackWidgetChange } from "../../host/widgets.ts";
import { DialogExchange } from "../../window/DialogExchange.ts";

/** With this value, the server chooses the number of decimal places. */
export const DEFAULT_PRECISION = -1;
const MAX_DECIMAL_PLACES = 15;

export const PRECISION_CHOICES: readonly number[] = Array.from(
  { length: MAX_DECIMAL_PLACES - DEFAULT_PRECISION + 1 },
  (_, index) => index + DEFAULT_PRECISION,
);

export interface PrecisionTarget {
  readonly widgetId: WidgetId;
  readonly dataIndex: string;
  readonly dashboardSid: string;
  /** The current number of decimal places. If it is missing, it is loaded from the server. */
  readonly cachedValue?: number | undefined;
}

/** The state of the dialog for the number of decimal places in one column of a grid. */
export class GridPrecision {
  /** The number of decimal places. Undefined until it has loaded. */
  precision: number | undefined;
  readonly exchange: DialogExchange;
  readonly #target: PrecisionTarget;

  constructor(target: PrecisionTarget) {
    this.#target = target;
    this.precision = target.cachedValue;
    this.exchange = new DialogExchange(
      this.precision === undefined ? (signal) => this.#loadPrecision(signal) : undefined,
    );
    observeFields(this);
  }

  setPrecision(precision: number): void {
    this.precision = precision;
  }

  save(): Promise<boolean> {
    return this.exchange.save(async () => {
      const body = { roundPrecision: this.precision ?? null };
      const request = this.#requestPrecision({ method: "POST", body });
      const answer = await trackWidgetChange(this.#target, request);
      applyWidgetAnswer(answer?.widget);
    });
  }

  async #loadPrecision(signal: AbortSignal): Promise<void> {
    const { precision } = await this.#requestPrecision({ signal });
    this.precision = readNumber(precision) ?? DEFAULT_PRECISION;
  }

  #requestPrecision(options: Parameters<typeof requestObject>[1]) {
    const { widgetId, dataIndex, dashboardSid } = this.#target;
    const address = buildServerAddress("api", "widget", widgetId, "param", dataIndex, "precision");
    return requestObject(address, { headers: { dashboardSid }, ...options });
  }
}
