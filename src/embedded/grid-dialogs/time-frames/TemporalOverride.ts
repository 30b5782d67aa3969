import { toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  readAmount,
  readId,
  readList,
  readObject,
  readWord,
} from "../../../shared/core/readers.ts";
import { extras, requestExtra } from "../../host/extras.ts";
import type { WidgetId } from "../../host/HostApi.ts";
import { forOpenDashboard } from "../../host/page.ts";
import { showWidget } from "../../host/widgets.ts";
import { Exchange } from "../../window/Exchange.ts";

export interface TimeFrame {
  /** Its place in the list. */
  readonly value: number;
  readonly label: string;
  readonly dateSetupId: number | string;
  /** Its place among those of the same dates. */
  readonly timeFrame: number | string;
}

export interface OverrideTarget {
  readonly widgetId: WidgetId;
  readonly dashboardSid: string;
  readonly dataIndex: string;
}

const readTimeFrames = readList(
  readObject<TimeFrame>(
    { value: readAmount, label: readWord, dateSetupId: readId, timeFrame: readId },
    ...(["value", "label", "dateSetupId", "timeFrame"] as const),
  ),
);

/** Which dates one column compares with which, in place of those of its widget. */
export class TemporalOverride {
  readonly exchange = new Exchange((signal) => this.#read(signal));
  options: readonly TimeFrame[] = [];
  selectedThis = 0;
  selectedLast = 0;
  readonly #target: OverrideTarget;

  constructor(target: OverrideTarget) {
    this.#target = target;
    observeFields(this);
  }

  get thisFrame(): TimeFrame | undefined {
    return this.options.find(({ value }) => value === this.selectedThis);
  }

  get lastFrame(): TimeFrame | undefined {
    return this.options.find(({ value }) => value === this.selectedLast);
  }

  chooseThis({ value }: TimeFrame): void {
    this.selectedThis = value;
  }

  chooseLast({ value }: TimeFrame): void {
    this.selectedLast = value;
  }

  async save(): Promise<boolean> {
    const { thisFrame, lastFrame } = this;
    if (!thisFrame || !lastFrame) return false;
    return this.exchange.save(async () => {
      const choice = {
        thisDateSetupId: thisFrame.dateSetupId,
        thisTimeFrameIndex: thisFrame.timeFrame,
        lastDateSetupId: lastFrame.dateSetupId,
        lastTimeFrameIndex: lastFrame.timeFrame,
      };
      const asked = this.#ask("setoverrides", choice);
      showWidget(await forOpenDashboard(asked, this.#target.dashboardSid));
    });
  }

  async #read(signal: AbortSignal): Promise<void> {
    const answer = await this.#ask("getoverrides", {}, signal);
    const { options, selectedThis, selectedLast } = toObject(answer);
    this.options = readTimeFrames(options) ?? [];
    this.selectedThis = readAmount(selectedThis) ?? 0;
    this.selectedLast = readAmount(selectedLast) ?? 0;
  }

  #ask(
    name: "getoverrides" | "setoverrides",
    choice: object,
    signal?: AbortSignal,
  ): Promise<unknown> {
    const body = { ...this.#target, ...choice };
    return requestExtra(extras.timeFrames(name), { method: "POST", body, signal });
  }
}
