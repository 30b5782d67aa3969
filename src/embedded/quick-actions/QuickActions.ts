import { observeFields } from "../../shared/core/observeFields.ts";
import { findOptions, listAll } from "../controls/choices/findOptions.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { reportFailure, settleFailure } from "../host/failures.ts";
import { type HostApi, isSameId, type WidgetId } from "../host/HostApi.ts";
import { watchDashboard } from "../host/page.ts";
import { ActionList } from "./ActionList.ts";
import { type Choosing, kinds } from "./kinds.ts";
import {
  type DispatchedAction,
  type QuickAction,
  type QuickActionPage,
  readDispatchedAction,
} from "./QuickAction.ts";
import { type Entry, focusWidget, type Task } from "./QuickActionService.ts";

export interface ValueOption extends Option {
  readonly entry: Entry;
}

/** One action on the way from the first to the last that follows it. */
interface Step {
  readonly action: QuickAction;
  /** What the page has begun this way with. */
  readonly dispatchedAction?: DispatchedAction | undefined;
  readonly selectedKeyDimCreated?: Entry | undefined;
  /** The widget that it works on. Actions on none are told which one the page has chosen. */
  readonly widgetId?: WidgetId | undefined;
  /** Whether the dashboard is still there in which it was begun. */
  readonly isOpen: () => boolean;
  /** The actions still to come. */
  readonly pending: readonly QuickAction[];
  /** Those whose followers are among them, so that no way leads in a circle. */
  readonly followed: readonly QuickAction[];
}

interface Settings {
  readonly hostApi: HostApi;
  readonly getPage: () => QuickActionPage;
  /** There is nothing left to do. */
  readonly onEnd: () => void;
}

/** More of them are found by typing; drawing all would take seconds. */
const MOST_OPTIONS = 100;

/** A command line for the open dashboard: an action, its values, and the actions that follow. */
export class QuickActions {
  readonly #settings: Settings;
  readonly list = new ActionList();
  /** Without it, the user chooses an action. */
  step: Step | undefined = undefined;
  /** The values for the present action, and those that are chosen. */
  options: readonly ValueOption[] = [];
  chosen: readonly ValueOption[] = [];
  /** Narrows the options. */
  typed = "";
  isLoading = false;
  isSubmitting = false;
  /** Why there are no values. */
  message: string | undefined = undefined;
  hasWidget = false;
  /** With each of them the lists in the picker begin anew. */
  turn = 0;
  #dispatched: DispatchedAction | undefined;
  /** What somebody has confirmed blindly, before there were options, and whether that was all. */
  #typedAhead: readonly string[] = [];
  #isConfirmed = false;

  constructor(settings: Settings) {
    this.#settings = settings;
    observeFields(this);
  }

  get selected(): QuickAction | undefined {
    return this.step?.action;
  }

  /** The options that match what is typed, and are still to be chosen. */
  get found(): readonly ValueOption[] {
    const taken = new Set(this.chosen.map(({ value }) => value));
    return this.#find(this.typed).filter(({ value }) => !taken.has(value));
  }

  /** Of those that are found, as many as can be drawn. */
  get shownOptions(): readonly ValueOption[] {
    return this.found.slice(0, MOST_OPTIONS);
  }

  /** How many more there are. */
  get hiddenCount(): number {
    return Math.max(0, this.found.length - MOST_OPTIONS);
  }

  /** The picker comes into view. */
  open(): void {
    this.clear();
    void this.list.load();
  }

  /** Back to the choice of an action. What still comes of the last one is dropped. */
  clear(): void {
    this.#show(undefined);
    this.hasWidget = Number(this.#settings.getPage().widgetId) >= 0;
  }

  async choose(action: QuickAction): Promise<void> {
    await this.#start({ action, pending: [], followed: [] });
  }

  /** Does what the page wants, with its values. The user is asked where it has named none. */
  async dispatch(given: DispatchedAction | undefined): Promise<void> {
    if (given === this.#dispatched) return;
    this.#dispatched = given;
    const dispatchedAction = readDispatchedAction(given);
    if (!dispatchedAction) return;
    await this.list.load();
    const action = this.list.find(dispatchedAction);
    // The page may have closed the picker meanwhile.
    if (!action || given !== this.#dispatched) return;
    const widgetId = this.#findRemembered(dispatchedAction);
    await this.#start({ action, dispatchedAction, widgetId, pending: [], followed: [] });
  }

  #findRemembered({ profile = "" }: DispatchedAction): WidgetId | undefined {
    const { profileMap, availableWidgets } = this.#settings.getPage();
    const widgetId = Object.hasOwn(profileMap, profile) ? profileMap[profile] : undefined;
    // It may have been removed since. Not all pages tell what they have, and some only by titles.
    const isThere = availableWidgets.some(({ id }) => id == null || isSameId(id, widgetId));
    return isThere || availableWidgets.length === 0 ? widgetId : undefined;
  }

  /** Several values wait for `submit`, unless one of them was taken back. */
  async pick(options: readonly ValueOption[]): Promise<void> {
    const isAdded = options.length > this.chosen.length;
    this.chosen = options;
    if (options.length === 0 || (this.selected?.isMultiSelect && isAdded)) return;
    await this.submit();
  }

  type(text: string): void {
    this.typed = text;
  }

  /** Takes what is typed as a value that is yet to come. */
  confirmTyped(): void {
    if (!this.isLoading || this.typed.trim() === "") return;
    this.#typedAhead = [...this.#typedAhead, this.typed];
    this.typed = "";
  }

  async submit(): Promise<void> {
    const { step } = this;
    if (this.isLoading) this.#isConfirmed = true;
    if (!step || this.isLoading || this.isSubmitting) return;
    const kind = kinds[step.action.key];
    // What follows would build on a choice that was not made.
    if (kind && "fetch" in kind && this.chosen.length === 0) return this.#end();
    await this.#submit(
      step,
      this.chosen.map(({ entry }) => entry),
    );
  }

  async #start(given: Omit<Step, "isOpen">): Promise<void> {
    const { action, followed } = given;
    const stacked = followed.includes(action) ? [] : this.list.findStacked(action);
    const chosen = action.isWidgetAction ? this.#settings.getPage().widgetId : undefined;
    const step = {
      ...given,
      // Its values are offered for this one, whichever the page chooses meanwhile.
      widgetId: given.widgetId ?? chosen,
      isOpen: watchDashboard(),
      pending: [...stacked, ...given.pending],
      followed: [...followed, action],
    };
    this.#show(step);
    const kind = kinds[action.key];
    if (kind && "fetch" in kind) return this.#offer(step, kind);
    if (!action.isParameterized) await this.#submit(step, []);
  }

  /** Loads what there is to choose from. What the page has chosen in advance needs no user. */
  async #offer(step: Step, { fetch, label, findPresets }: Choosing): Promise<void> {
    this.isLoading = true;
    const { entries, message } = await fetch(this.#describe(step)).then(
      (found) => ({ entries: found, message: undefined }),
      (failure) => ({ entries: [], message: settleFailure(failure) }),
    );
    if (this.step !== step) return;
    this.isLoading = false;
    this.message = message;
    this.options = entries.map((entry, index) => ({
      value: String(index),
      label: String(entry[label] ?? entry.name ?? ""),
      entry,
    }));
    const presets = step.dispatchedAction && findPresets?.(entries, step.dispatchedAction);
    const chosen = presets?.filter((entry) => entry !== undefined) ?? [];
    if (chosen.length > 0) return this.#submit(step, chosen);
    if (step.action.isParameterized) return this.#takeTyped();
    // Nobody is asked for values, or sees why there are none.
    if (!message) return this.#goOn(step);
    reportFailure({ message });
    this.#end();
  }

  /** Chooses what was typed before the options came. What is not among them is left to the user. */
  async #takeTyped(): Promise<void> {
    const found = this.#typedAhead.flatMap((text) => this.#find(text)[0] ?? []);
    if (found.length === 0) return;
    const isAll = found.length === this.#typedAhead.length;
    this.chosen = this.selected?.isMultiSelect ? [...new Set(found)] : found.slice(0, 1);
    if (isAll && (this.#isConfirmed || !this.selected?.isMultiSelect)) await this.submit();
  }

  #find(text: string): readonly ValueOption[] {
    return listAll(findOptions(this.options, text));
  }

  async #submit(step: Step, chosen: readonly Entry[]): Promise<void> {
    // What was chosen in one dashboard is about nothing in the next one.
    if (!step.isOpen()) return this.#end();
    this.isSubmitting = true;
    try {
      const next = await this.#carryOut(step, chosen);
      if (this.step === step) await this.#goOn(next);
    } catch (failure) {
      reportFailure(failure);
      // What follows would change something else than was meant.
      if (this.step === step) this.#end();
    }
  }

  /** Gives what the following actions have to know. */
  async #carryOut(step: Step, chosen: readonly Entry[]): Promise<Step> {
    const { action, dispatchedAction } = step;
    const { hostApi } = this.#settings;
    const kind = kinds[action.key];
    const task = this.#describe(step);
    if (!kind) return step;
    if ("perform" in kind) {
      const created = await kind.perform(task);
      if (created === undefined) return step;
      if (dispatchedAction?.profile) task.page.profileMap[dispatchedAction.profile] = created;
      if (!task.isLeft()) void focusWidget(hostApi, created);
      return { ...step, widgetId: created };
    }
    if (dispatchedAction) {
      await focusWidget(hostApi, task.page.widgetId);
      if (task.isLeft()) return step;
    }
    await kind.submit(task, chosen);
    return action.key === "CREATE_FILTER" ? { ...step, selectedKeyDimCreated: chosen[0] } : step;
  }

  async #goOn(step: Step): Promise<void> {
    const [action, ...pending] = step.pending;
    if (!action) return this.#end();
    await this.#start({ ...step, action, pending });
  }

  #describe(step: Step): Task {
    const { action, selectedKeyDimCreated } = step;
    const { hostApi, getPage } = this.#settings;
    const chosen = getPage();
    const page = { ...chosen, widgetId: step.widgetId ?? chosen.widgetId };
    return { action, selectedKeyDimCreated, hostApi, page, isLeft: () => this.step !== step };
  }

  #end(): void {
    this.clear();
    this.#settings.onEnd();
  }

  #show(step: Step | undefined): void {
    this.step = step;
    this.options = [];
    this.chosen = [];
    this.typed = "";
    this.#typedAhead = [];
    this.#isConfirmed = false;
    this.message = undefined;
    this.isLoading = false;
    this.isSubmitting = false;
    this.turn += 1;
  }
}
