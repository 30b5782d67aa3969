import { toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { oneAtATime } from "../../../shared/core/oneAtATime.ts";
import type { MapOf } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import type { Failure } from "../../connection/Failure.ts";
import { type Filter, isWhole, type WholeFilter } from "../../widgets/Filter.ts";
import { askFilterSets } from "../askFilterSets.ts";
import { findKey } from "../filterKey.ts";
import {
  EMPTY_SET,
  merge,
  readChoices,
  readSelectionSet,
  type SelectionSet,
  setFields,
  toSelectionSet,
  without,
  writeChosen,
} from "../selectionSet.ts";
import { listKeyed } from "../selections.ts";
import { describeSet, type FilterNames, type GlobalFilterRow, readFilterNames } from "./summary.ts";

type Choices = Pick<SelectionSet, "date" | "equiv">;

/** Dashboards wait for the answer as they open, but not for ever. */
const LOAD_TIMEOUT_MS = 15_000;

/**
 * The filters that the user has locked: the server keeps them, and every dashboard opens with them
 * unless the user says otherwise.
 */
export class GlobalFilters {
  readonly #app: App;
  /** The server has told it since somebody last asked. */
  #isCertain = false;
  /** Its user was away, and may have locked others on another device. */
  isOutdated = false;
  /** Undefined until the server has told it. */
  set: SelectionSet | undefined = undefined;
  names: MapOf<FilterNames> = {};

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  /** The server knows such filters. */
  get isOffered(): boolean {
    return this.#app.features.hasFeature("globalFilters");
  }

  get isInUse(): boolean {
    return this.isOffered && this.#app.user.useGlobalFilters;
  }

  get rows(): readonly GlobalFilterRow[] {
    return this.isInUse && this.set ? describeSet(this.set, this.names, this.#app.texts) : [];
  }

  /** A filter can be locked while it lets all pass. */
  get hasEffect(): boolean {
    return this.rows.some(({ members }) => members?.length !== 0);
  }

  isLocked(filter: Filter): boolean {
    const [key] = this.#keysOf([filter]);
    const { chosen = {} } = this.set ?? {};
    return this.isInUse && key !== undefined && findKey(chosen, key) !== undefined;
  }

  /** Gives the failure, if there is one; what was known before then stays. */
  load(): Promise<Failure | undefined> {
    if (!this.isInUse || !this.#app.session.isLoggedIn) return Promise.resolve(undefined);
    return this.#loadOnce();
  }

  /** Locks filters as they stand. Dates and prices go along if they are given. */
  lock(filters: readonly WholeFilter[], choices?: Choices): Promise<void> {
    const locked = toSelectionSet(filters, this.#app.features);
    return this.#change(filters, (known) => merge(known, locked), choices);
  }

  /** To unlock filters, nobody has to know all that are chosen in them. */
  unlock(filters: readonly Filter[], choices?: Choices): Promise<void> {
    return this.#change(filters, (known) => without(known, this.#keysOf(filters)), choices);
  }

  async #change(
    filters: readonly Filter[],
    change: (known: SelectionSet) => SelectionSet,
    { date, equiv }: Choices = EMPTY_SET,
  ): Promise<void> {
    const { connection, mask, texts } = this.#app;
    const release = mask.show(texts.LOADING);
    try {
      // Without knowing what is locked already, perhaps on another device while they were not in use
      // on this one, one would put this in its place.
      const failure = await this.#loadOnce();
      if (failure) return connection.showFailure(failure);
      const set = change(this.set ?? EMPTY_SET);
      const isAnyLeft = Object.keys(set.chosen).length > 0;
      this.#rememberNames(filters);
      if (await this.#save(isAnyLeft ? { ...set, date, equiv } : EMPTY_SET, true)) {
        await this.#use(isAnyLeft);
      }
    } finally {
      release();
    }
  }

  /**
   * What becomes of the locked filters when those of a dashboard change. Undefined if none is
   * locked, or if nobody can tell: then the change is one of this dashboard alone.
   */
  async follow(
    before: readonly Filter[],
    after: readonly Filter[],
  ): Promise<SelectionSet | undefined> {
    const { mask, texts } = this.#app;
    if (this.#isAnyLocked && !this.#isCertain) await mask.until(this.#loadOnce(), texts.LOADING);
    const { set } = this;
    if (!set || !this.#isAnyLocked || !this.#isCertain) return undefined;
    const changed = after.filter((filter) => !before.includes(filter) && this.isLocked(filter));
    const left = new Set(this.#keysOf(after));
    const gone = this.#keysOf(before).filter((key) => !left.has(key));
    const followed = merge(
      without(set, gone),
      toSelectionSet(changed.filter(isWhole), this.#app.features),
    );
    // The dates of the dashboard are locked along, and so are its prices, if they were chosen just now.
    const chosenNow = after.filter((filter) => !before.includes(filter));
    const { date, equiv } = readChoices(chosenNow);
    return {
      ...followed,
      ...(chosenNow.some(({ isOfDates }) => isOfDates) && { date }),
      ...(chosenNow.some(({ isOfPrices }) => isOfPrices) && { equiv }),
    };
  }

  /** The settings and the first page lead here. */
  async turnOn(): Promise<void> {
    // Another device of the user may have locked some since.
    const failure = await this.#loadOnce();
    if (failure) return this.#app.connection.showFailure(failure);
    if (await this.#save(this.set ?? EMPTY_SET, true)) await this.#use(true);
  }

  /** On this device alone, until somebody turns them on again. */
  turnOff(): Promise<void> {
    return this.#use(false);
  }

  /** Unlocks all of them for all devices, after a question. */
  async clear(): Promise<void> {
    const { messages, texts } = this.#app;
    const { CLEAR_GLOBAL_FILTER, CONFIRM_CLEAR_GLOBAL_FILTER } = texts;
    if (await messages.confirm(CLEAR_GLOBAL_FILTER, CONFIRM_CLEAR_GLOBAL_FILTER)) {
      if (await this.#save(EMPTY_SET, false)) await this.turnOff();
    }
  }

  get #isAnyLocked(): boolean {
    return this.isInUse && Object.keys(this.set?.chosen ?? {}).length > 0;
  }

  readonly #loadOnce = oneAtATime(() => this.#load());

  async #load(): Promise<Failure | undefined> {
    const before = this.set;
    this.#isCertain = false;
    const answer = await this.#app.connection.requestData(
      { resource: "home", requestGlobalFilter: true },
      { mask: false, timeoutMs: LOAD_TIMEOUT_MS, isRepeatable: true },
    );
    if (!answer.ok) return answer;
    this.#isCertain = true;
    this.isOutdated = false;
    // What was locked meanwhile is newer than the answer.
    if (this.set !== before) return undefined;
    this.set = readSelectionSet(toObject(answer.data).globalFilter) ?? EMPTY_SET;
    this.names = readFilterNames(answer.data);
    return undefined;
  }

  async #save(set: SelectionSet, isGlobal: boolean): Promise<boolean> {
    const { features } = this.#app;
    const answer = await askFilterSets(
      this.#app,
      { filterSetName: "", filterSetId: -1, isGlobal, ...setFields(set, features) },
      { undo: this.set && { isGlobal: true, ...setFields(this.set, features) } },
    );
    if (answer.ok) this.set = set;
    else this.#app.connection.showFailure(answer);
    return answer.ok;
  }

  async #use(isInUse: boolean): Promise<void> {
    await this.#app.entrance.store.keep({ useGlobalFilters: isInUse });
  }

  /** The first page can name them before the server does. */
  #rememberNames(filters: readonly Filter[]): void {
    const named = listKeyed(filters, this.#app.features).map(
      ([key, { displayText, name, title }]) => [
        key,
        { keyDimName: title || name, collectionDisplayText: displayText },
      ],
    );
    this.names = { ...this.names, ...Object.fromEntries(named) };
  }

  /** All by which a set can hold them. */
  #keysOf(filters: readonly Filter[]): readonly string[] {
    const keyed = listKeyed(filters, this.#app.features);
    return keyed.flatMap(([key, { keyText }]) => [key, keyText]);
  }
}

/** What is locked travels with the filters of a dashboard as these are applied, and so do its dates. */
export function globalFields(set: SelectionSet): RequestFields {
  return {
    ...writeChosen(set, {
      members: "globalFilterSetDimensions",
      isExcluded: "globalFilterExcludeMap",
    }),
    globalFilterSetEquiv: set.equiv || undefined,
    globalFilterSetDate: set.date || undefined,
  };
}
