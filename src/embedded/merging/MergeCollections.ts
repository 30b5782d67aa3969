import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { reportFailure } from "../host/failures.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { forOpenDashboard, getSid } from "../host/page.ts";
import { addressOf, type RequestFailure, refuse, requestFields } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { Exchange } from "../window/Exchange.ts";

export type MergeType = "all" | "shared" | "different" | "sharedChecked";

export interface MergeTarget {
  /** What the members of all these collections belong to. */
  readonly keyId: WidgetId;
  readonly dimId?: WidgetId | undefined;
  /** As the page holds them. */
  readonly collections: readonly JsonObject[];
  readonly dashboardId: WidgetId;
}

interface MergedEntry extends JsonObject {
  /** Its place in the list. */
  readonly index: number;
  readonly checked: boolean;
}

/** How several collections become one. The server works out who belongs to it, the page saves it. */
export class MergeCollections {
  readonly #target: MergeTarget;
  readonly exchange = new Exchange(() => this.#validate());
  mergeType: MergeType = "all";
  entries: readonly MergedEntry[];
  proposesExclude = false;
  /** Undefined for who leaves it at what the server has proposed. */
  chosenExclude: boolean | undefined = undefined;
  /** The new collection, once the server has made it. */
  merged: JsonObject | undefined = undefined;

  constructor(target: MergeTarget) {
    this.#target = target;
    this.entries = target.collections.map((collection, index) => ({
      ...collection,
      index,
      checked: collection.checked === true,
    }));
    observeFields(this);
  }

  /** The new collection names who is left out. */
  get isExclude(): boolean {
    return this.chosenExclude ?? this.proposesExclude;
  }

  /** Only then does it matter which collections are checked. */
  get needsChecks(): boolean {
    return this.mergeType === "sharedChecked";
  }

  chooseType(mergeType: MergeType): void {
    this.#change({ mergeType });
  }

  toggle({ index }: MergedEntry): void {
    this.#change({
      entries: this.entries.map((entry) =>
        entry.index === index ? { ...entry, checked: !entry.checked } : entry,
      ),
    });
  }

  toggleExclude(): void {
    this.#change({ chosenExclude: !this.isExclude });
  }

  save(): Promise<boolean> {
    const { mergeType, isExclude, entries, needsChecks } = this;
    const collections = needsChecks
      ? entries.map((entry) => ({ ...entry, isChecked: entry.checked }))
      : entries;
    return this.exchange.save(async () => {
      const merged = await this.#ask([], collections, { mergeType, isExclude });
      // The page would have nothing to save.
      const isEmpty = merged && Object.keys(merged).length === 0;
      if (isEmpty) refuse(getResourceText("UNEXPECTED_UNKNOWN_ERROR"));
      this.merged = merged;
    });
  }

  /** What the server is working on stays as it was sent: keys also reach what a mask covers. */
  #change(change: Partial<Pick<this, "mergeType" | "entries" | "chosenExclude">>): void {
    if (!this.exchange.isLoading) Object.assign(this, change);
  }

  /** What the server finds wrong with the collections now may be right by the time they are merged. */
  async #validate(): Promise<string | undefined> {
    try {
      const answer = await this.#ask(["validateCollections"], this.#target.collections);
      this.proposesExclude = answer?.isExclude === true;
      return undefined;
    } catch (given) {
      const { isRefusal, message }: RequestFailure = Object(given);
      if (isRefusal) return message;
      throw given;
    }
  }

  /** The page hears of failures, too. What the server refuses is told here alone. */
  async #ask(
    path: readonly string[],
    collections: readonly object[],
    options: object = {},
  ): Promise<JsonObject | undefined> {
    const { keyId, dimId: dimensionId, dashboardId } = this.#target;
    const mergeOptions = { ...options, mergeCollectionKeyDimension: { keyId, dimensionId } };
    const address = addressOf("api", "mergecollections", ...path);
    const body = { mergeOptions, collections, dashboardId };
    try {
      return await forOpenDashboard(requestFields(address, { method: "POST", body }), getSid());
    } catch (given) {
      const failure: RequestFailure = Object(given);
      // Without its dialog, the exchange tells it.
      if (!failure.isRefusal && !this.exchange.hasLeft) reportFailure(failure);
      throw given;
    }
  }
}
