import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { reportFailure } from "../host/failures.ts";
import type { WidgetId } from "../host/HostApi.ts";
import { answerIfDashboardOpen, getSid } from "../host/page.ts";
import {
  buildServerAddress,
  type RequestFailure,
  requestObject,
  throwRefusal,
} from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { DialogExchange } from "../window/DialogExchange.ts";

export type MergeType = "all" | "shared" | "different" | "sharedChecked";

export interface MergeTarget {
  /** The key and dimension of the members in all these collections. */
  readonly keyId: WidgetId;
  readonly dimId?: WidgetId | undefined;
  /** In the page's own format. */
  readonly collections: readonly JsonObject[];
  readonly dashboardId: WidgetId;
}

interface MergedEntry extends JsonObject {
  readonly index: number;
  readonly checked: boolean;
}

/**
 * The state of the dialog that merges collections. The server determines the members of the new collection,
 * and the host page saves it.
 */
export class MergeCollections {
  readonly #target: MergeTarget;
  readonly exchange = new DialogExchange(() => this.#validateCollections());
  mergeType: MergeType = "all";
  entries: readonly MergedEntry[];
  isExcludeProposed = false;
  /** Undefined until the user has changed the server's proposal. */
  chosenExclude: boolean | undefined = undefined;
  /** The new collection. Undefined until the server has created it. */
  mergedCollection: JsonObject | undefined = undefined;

  constructor(target: MergeTarget) {
    this.#target = target;
    this.entries = target.collections.map((collection, index) => ({
      ...collection,
      index,
      checked: collection.checked === true,
    }));
    observeFields(this);
  }

  /** Whether the new collection lists the members to exclude, not those to include. */
  get excludesMembers(): boolean {
    return this.chosenExclude ?? this.isExcludeProposed;
  }

  /** Only with this type, the result depends on which collections are checked. */
  get canCheckCollections(): boolean {
    return this.mergeType === "sharedChecked";
  }

  selectMergeType(mergeType: MergeType): void {
    this.mergeType = mergeType;
  }

  toggleCollection({ index }: MergedEntry): void {
    this.entries = this.entries.map((entry) =>
      entry.index === index ? { ...entry, checked: !entry.checked } : entry,
    );
  }

  toggleMemberExclusion(): void {
    this.chosenExclude = !this.excludesMembers;
  }

  merge(): Promise<boolean> {
    const { mergeType, excludesMembers, entries, canCheckCollections } = this;
    const collections = canCheckCollections
      ? entries.map((entry) => ({ ...entry, isChecked: entry.checked }))
      : entries;
    return this.exchange.save(async () => {
      const merged = await this.#sendRequest([], collections, {
        mergeType,
        isExclude: excludesMembers,
      });
      // An empty answer contains no collection that the page could save.
      const isEmpty = merged && Object.keys(merged).length === 0;
      if (isEmpty) throwRefusal(getResourceText("UNEXPECTED_UNKNOWN_ERROR"));
      this.mergedCollection = merged;
    });
  }

  /**
   * Returns the server's objection to the collections, if there is one. The user can still try to merge them,
   * because the reason may be temporary.
   */
  async #validateCollections(): Promise<string | undefined> {
    try {
      const answer = await this.#sendRequest(["validateCollections"], this.#target.collections);
      this.isExcludeProposed = answer?.isExclude === true;
      return undefined;
    } catch (failure) {
      const { isRefusal, message }: RequestFailure = Object(failure);
      if (isRefusal) return message;
      throw failure;
    }
  }

  /** A refusal is only shown in the dialog. For all other failures, the host page also shows the reason. */
  async #sendRequest(
    path: readonly string[],
    collections: readonly object[],
    options: object = {},
  ): Promise<JsonObject | undefined> {
    const { keyId, dimId: dimensionId, dashboardId } = this.#target;
    const mergeOptions = { ...options, mergeCollectionKeyDimension: { keyId, dimensionId } };
    const address = buildServerAddress("api", "mergecollections", ...path);
    const body = { mergeOptions, collections, dashboardId };
    try {
      return await answerIfDashboardOpen(
        requestObject(address, { method: "POST", body }),
        getSid(),
      );
    } catch (error) {
      const failure: RequestFailure = Object(error);
      // After the dialog has been closed, `DialogExchange` reports the failure.
      if (!failure.isRefusal && !this.exchange.isClosed) reportFailure(failure);
      throw error;
    }
  }
}
