import { toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { MapOf } from "../../../shared/core/readers.ts";
import { shareRunningCall } from "../../../shared/core/shareRunningCall.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import type { Failure } from "../../connection/Failure.ts";
import { type CompleteFilter, type Filter, hasCompleteSelection } from "../../widgets/Filter.ts";
import { findEquivalentKey } from "../filterKey.ts";
import {
  EMPTY_SET,
  mergeSelectionSets,
  readDateAndPrices,
  readSelectionSet,
  type SelectionSet,
  selectionMapFields,
  selectionSetFields,
  toSelectionSet,
  withoutFilters,
} from "../selectionSet.ts";
import { toKeyedFilters } from "../selections.ts";
import { sendFilterSetRequest } from "../sendFilterSetRequest.ts";
import {
  type FilterNames,
  type GlobalFilterRow,
  readFilterNames,
  toGlobalFilterRows,
} from "./globalFilterRows.ts";

type DateAndPrices = Pick<SelectionSet, "date" | "equiv">;

/** The longest time for which an opening dashboard waits for the locked filters. */
const LOAD_TIMEOUT_MS = 15_000;

/**
 * The filters that the user has locked. The server stores them, and every dashboard opens with them unless
 * the user declines.
 */
export class GlobalFilters {
  readonly #app: App;
  /** Whether the last request for the locked filters has succeeded, so that `lockedSet` is complete. */
  #isUpToDate = false;
  /** Whether the user was away, and may have locked other filters on another device. */
  isOutdated = false;
  /** Undefined until the server has sent the locked filters. */
  lockedSet: SelectionSet | undefined = undefined;
  filterNames: MapOf<FilterNames> = {};

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isSupported(): boolean {
    return this.#app.features.hasFeature("globalFilters");
  }

  get isTurnedOn(): boolean {
    return this.isSupported && this.#app.user.useGlobalFilters;
  }

  get rows(): readonly GlobalFilterRow[] {
    return this.isTurnedOn && this.lockedSet
      ? toGlobalFilterRows(this.lockedSet, this.filterNames, this.#app.texts)
      : [];
  }

  /** False if all locked filters allow all members. */
  get hasEffect(): boolean {
    return this.rows.some(({ members }) => members?.length !== 0);
  }

  isLocked(filter: Filter): boolean {
    const [key] = this.#keysOf([filter]);
    const { selections = {} } = this.lockedSet ?? {};
    return this.isTurnedOn && key !== undefined && findEquivalentKey(selections, key) !== undefined;
  }

  /** If the request fails, returns the failure, and keeps the filters that were loaded before. */
  load(): Promise<Failure | undefined> {
    if (!this.isTurnedOn || !this.#app.session.isLoggedIn) return Promise.resolve(undefined);
    return this.#loadShared();
  }

  /** Locks filters with their current selections. Can also lock the dates and prices of the dashboard. */
  lock(filters: readonly CompleteFilter[], dateAndPrices?: DateAndPrices): Promise<void> {
    const locked = toSelectionSet(filters, this.#app.features);
    return this.#changeLocks(filters, (known) => mergeSelectionSets(known, locked), dateAndPrices);
  }

  /** Unlocks filters. Their members need not be loaded. */
  unlock(filters: readonly Filter[], dateAndPrices?: DateAndPrices): Promise<void> {
    return this.#changeLocks(
      filters,
      (known) => withoutFilters(known, this.#keysOf(filters)),
      dateAndPrices,
    );
  }

  async #changeLocks(
    filters: readonly Filter[],
    change: (known: SelectionSet) => SelectionSet,
    { date, equiv }: DateAndPrices = EMPTY_SET,
  ): Promise<void> {
    const { connection, mask, texts } = this.#app;
    const release = mask.show(texts.LOADING);
    try {
      // The change replaces all locked filters at the server, so load them first. The user may have locked
      // other filters on another device.
      const failure = await this.#loadShared();
      if (failure) return connection.showFailure(failure);
      const set = change(this.lockedSet ?? EMPTY_SET);
      const isAnyLeft = Object.keys(set.selections).length > 0;
      this.#addFilterNames(filters);
      if (await this.#saveLockedSet(isAnyLeft ? { ...set, date, equiv } : EMPTY_SET, true)) {
        await this.#setTurnedOn(isAnyLeft);
      }
    } finally {
      release();
    }
  }

  /**
   * Returns the locked filters as they are after a change to the filters of a dashboard. Returns undefined if
   * no filter is locked, or if the locked filters can't be loaded. The change then only affects this
   * dashboard.
   */
  async lockedSetAfterChange(
    before: readonly Filter[],
    after: readonly Filter[],
  ): Promise<SelectionSet | undefined> {
    const { mask, texts } = this.#app;
    if (this.isTurnedOn && !this.#isUpToDate)
      await mask.showUntil(this.#loadShared(), texts.LOADING);
    const { lockedSet } = this;
    if (!lockedSet || !this.#isAnyLocked || !this.#isUpToDate) return undefined;
    const changed = after.filter((filter) => !before.includes(filter) && this.isLocked(filter));
    const remainingKeys = new Set(this.#keysOf(after));
    const removedKeys = this.#keysOf(before).filter((key) => !remainingKeys.has(key));
    const updatedSet = mergeSelectionSets(
      withoutFilters(lockedSet, removedKeys),
      toSelectionSet(changed.filter(hasCompleteSelection), this.#app.features),
    );
    // If the user has changed the dates or prices of the dashboard, also lock these.
    const changedFilters = after.filter((filter) => !before.includes(filter));
    const { date, equiv } = readDateAndPrices(changedFilters);
    return {
      ...updatedSet,
      ...(changedFilters.some(({ isDateFilter }) => isDateFilter) && { date }),
      ...(changedFilters.some(({ isPriceFilter }) => isPriceFilter) && { equiv }),
    };
  }

  /** Makes dashboards open with the locked filters again. */
  async turnOn(): Promise<void> {
    // Load the locked filters again, because the user may have changed them on another device.
    const failure = await this.#loadShared();
    if (failure) return this.#app.connection.showFailure(failure);
    if (await this.#saveLockedSet(this.lockedSet ?? EMPTY_SET, true)) await this.#setTurnedOn(true);
  }

  /** Ignores the locked filters on this device. They still apply on the user's other devices. */
  turnOff(): Promise<void> {
    return this.#setTurnedOn(false);
  }

  /** Unlocks all filters on all devices if the user confirms it. */
  async unlockAllAfterConfirmation(): Promise<void> {
    const { messages, texts } = this.#app;
    const { CLEAR_GLOBAL_FILTER, CONFIRM_CLEAR_GLOBAL_FILTER } = texts;
    if (await messages.confirm(CLEAR_GLOBAL_FILTER, CONFIRM_CLEAR_GLOBAL_FILTER)) {
      if (await this.#saveLockedSet(EMPTY_SET, false)) await this.turnOff();
    }
  }

  get #isAnyLocked(): boolean {
    return this.isTurnedOn && Object.keys(this.lockedSet?.selections ?? {}).length > 0;
  }

  readonly #loadShared = shareRunningCall(() => this.#requestLockedSet());

  async #requestLockedSet(): Promise<Failure | undefined> {
    const before = this.lockedSet;
    this.#isUpToDate = false;
    const answer = await this.#app.connection.requestData(
      { resource: "home", requestGlobalFilter: true },
      { mask: false, timeoutMs: LOAD_TIMEOUT_MS, isRepeatable: true },
    );
    if (!answer.ok) return answer;
    this.#isUpToDate = true;
    this.isOutdated = false;
    // If the user has changed a lock since the request was sent, the answer is outdated.
    if (this.lockedSet !== before) return undefined;
    this.lockedSet = readSelectionSet(toObject(answer.data).globalFilter) ?? EMPTY_SET;
    this.filterNames = readFilterNames(answer.data);
    return undefined;
  }

  async #saveLockedSet(set: SelectionSet, isGlobal: boolean): Promise<boolean> {
    const { features } = this.#app;
    const answer = await sendFilterSetRequest(
      this.#app,
      { filterSetName: "", filterSetId: -1, isGlobal, ...selectionSetFields(set, features) },
      {
        undo: this.lockedSet && { isGlobal: true, ...selectionSetFields(this.lockedSet, features) },
      },
    );
    if (answer.ok) this.lockedSet = set;
    else this.#app.connection.showFailure(answer);
    return answer.ok;
  }

  async #setTurnedOn(isOn: boolean): Promise<void> {
    await this.#app.entrance.userStore.update({ useGlobalFilters: isOn });
  }

  /** Adds the names of newly locked filters, for the home page. Later, the server sends its own names. */
  #addFilterNames(filters: readonly Filter[]): void {
    const named = toKeyedFilters(filters, this.#app.features).map(
      ([key, { displayText, name, title }]) => [
        key,
        { keyDimName: title || name, collectionDisplayText: displayText },
      ],
    );
    this.filterNames = { ...this.filterNames, ...Object.fromEntries(named) };
  }

  /** Returns two keys for each filter, because filter sets can contain it under either of them. */
  #keysOf(filters: readonly Filter[]): readonly string[] {
    const keyed = toKeyedFilters(filters, this.#app.features);
    return keyed.flatMap(([key, { filterKey }]) => [key, filterKey]);
  }
}

/**
 * The fields that update the locked filters. They are part of the request that applies a dashboard's filters.
 */
export function globalFilterFields(set: SelectionSet): RequestFields {
  return {
    ...selectionMapFields(set, {
      members: "globalFilterSetDimensions",
      isExcluded: "globalFilterExcludeMap",
    }),
    globalFilterSetEquiv: set.equiv || undefined,
    globalFilterSetDate: set.date || undefined,
  };
}
