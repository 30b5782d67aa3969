import { toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  readId,
  readList,
  readNumber,
  readObject,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { optionalAddresses, requestIfSupported } from "../../host/optionalAddresses.ts";
import { changeWidget } from "../../host/widgets.ts";
import { DialogExchange } from "../../window/DialogExchange.ts";

export interface TimeFrame {
  /** The index of this time frame in the list of all time frames. */
  readonly value: number;
  readonly label: string;
  readonly dateSetupId: number | string;
  /** The index among the time frames of the same date setup. */
  readonly timeFrame: number | string;
}

export interface OverrideTarget {
  readonly widgetId: WidgetId;
  readonly dashboardSid: string;
  readonly dataIndex: string;
}

const readTimeFrames = readList(
  readObject<TimeFrame>(
    { value: readNumber, label: readTextOrNumber, dateSetupId: readId, timeFrame: readId },
    ...(["value", "label", "dateSetupId", "timeFrame"] as const),
  ),
);

/**
 * The state of a dialog in which users select the dates that one column compares, instead of those of the
 * widget.
 */
export class TemporalOverride {
  readonly exchange = new DialogExchange((signal) => this.#loadTimeFrames(signal));
  options: readonly TimeFrame[] = [];
  selectedThis = 0;
  selectedLast = 0;
  readonly #target: OverrideTarget;

  constructor(target: OverrideTarget) {
    this.#target = target;
    observeFields(this);
  }

  get currentTimeFrame(): TimeFrame | undefined {
    return this.options.find(({ value }) => value === this.selectedThis);
  }

  get previousTimeFrame(): TimeFrame | undefined {
    return this.options.find(({ value }) => value === this.selectedLast);
  }

  selectCurrentTimeFrame({ value }: TimeFrame): void {
    this.selectedThis = value;
  }

  selectPreviousTimeFrame({ value }: TimeFrame): void {
    this.selectedLast = value;
  }

  async save(): Promise<boolean> {
    const { currentTimeFrame, previousTimeFrame } = this;
    if (!currentTimeFrame || !previousTimeFrame) return false;
    const change = {
      ...this.#target,
      thisDateSetupId: currentTimeFrame.dateSetupId,
      thisTimeFrameIndex: currentTimeFrame.timeFrame,
      lastDateSetupId: previousTimeFrame.dateSetupId,
      lastTimeFrameIndex: previousTimeFrame.timeFrame,
    };
    const address = optionalAddresses.timeFrames("setoverrides");
    return this.exchange.save(() => changeWidget(this.#target, address, change));
  }

  async #loadTimeFrames(signal: AbortSignal): Promise<void> {
    const request = { method: "POST", body: this.#target, signal } as const;
    const answer = await requestIfSupported(optionalAddresses.timeFrames("getoverrides"), request);
    const { options, selectedThis, selectedLast } = toObject(answer);
    this.options = readTimeFrames(options) ?? [];
    this.selectedThis = readNumber(selectedThis) ?? 0;
    this.selectedLast = readNumber(selectedLast) ?? 0;
  }
}
