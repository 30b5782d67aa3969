import { observeFields } from "../../shared/core/observeFields.ts";
import { findOptions, flattenOptions } from "../controls/choices/findOptions.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { getMessageOrRedirect, reportFailure } from "../host/failures.ts";
import { type HostApi, isSameId, type WidgetId } from "../host/HostApi.ts";
import { makeDashboardOpenCheck } from "../host/page.ts";
import { ActionList } from "./ActionList.ts";
import { actionKinds, type ChoiceKind } from "./actionKinds.ts";
import {
  type DispatchedAction,
  type QuickAction,
  type QuickActionPage,
  readDispatchedAction,
} from "./QuickAction.ts";
import { type ActionValue, focusWidget, type Task } from "./quickActionRequests.ts";

export interface ValueOption extends Option {
  readonly entry: ActionValue;
}

/** One action in a series. */
interface Step {
  readonly action: QuickAction;
  /** The action with which the page has started the series. */
  readonly dispatchedAction?: DispatchedAction | undefined;
  readonly selectedKeyDimCreated?: ActionValue | undefined;
  /** The widget that the action changes. By default, the one that is selected in the page. */
  readonly widgetId?: WidgetId | undefined;
  /** Whether the dashboard in which the series was started is still open. */
  readonly isOpen: () => boolean;
  /** The actions that must run next. */
  readonly pending: readonly QuickAction[];
  /**
   * The actions whose following actions have already been added to `pending`. Adding these again would make
   * the series endless.
   */
  readonly followed: readonly QuickAction[];
}

interface Settings {
  readonly hostApi: HostApi;
  readonly getPage: () => QuickActionPage;
  /** Called when the last action of a series has run, or if one of them fails. */
  readonly onEnd: () => void;
}

/**
 * The greatest number of options in the list. Drawing all of them would take seconds, and the user can find
 * the others by typing.
 */
const MAX_OPTIONS = 100;

/**
 * A command line for the open dashboard. The user chooses an action and its values, and other actions may
 * follow.
 */
export class QuickActions {
  readonly #settings: Settings;
  readonly actionList = new ActionList();
  /** Undefined while the user is choosing an action. */
  step: Step | undefined = undefined;
  /** The values that the user can select for the current action. */
  options: readonly ValueOption[] = [];
  selectedOptions: readonly ValueOption[] = [];
  /** The text with which the user filters the options. */
  typedText = "";
  isLoading = false;
  isSubmitting = false;
  /** The error message if the values could not be loaded. */
  message: string | undefined = undefined;
  isWidgetSelected = false;
  /** Part of a React key, so that the lists in the picker are created again for each step. */
  resetCount = 0;
  #dispatched: DispatchedAction | undefined;
  /**
   * The texts that the user has typed and confirmed while the options were still loading. `#isConfirmed` is
   * true if the user has also submitted them.
   */
  #typedAhead: readonly string[] = [];
  #isConfirmed = false;

  constructor(settings: Settings) {
    this.#settings = settings;
    observeFields(this);
  }

  get selectedAction(): QuickAction | undefined {
    return this.step?.action;
  }

  /** The options that match the typed text, without the selected ones. */
  get matchingOptions(): readonly ValueOption[] {
    const selectedValues = new Set(this.selectedOptions.map(({ value }) => value));
    return this.#findMatchingOptions(this.typedText).filter(
      ({ value }) => !selectedValues.has(value),
    );
  }

  /** The matching options that the list shows. */
  get shownOptions(): readonly ValueOption[] {
    return this.matchingOptions.slice(0, MAX_OPTIONS);
  }

  /** The number of matching options that the list doesn't show. */
  get hiddenOptionCount(): number {
    return Math.max(0, this.matchingOptions.length - MAX_OPTIONS);
  }

  /** Call when the picker opens. */
  resetAndLoadActions(): void {
    this.cancelAction();
    void this.actionList.load();
  }

  /** Returns to the list of actions, and ignores all later results of the current action. */
  cancelAction(): void {
    this.#setStep(undefined);
    this.isWidgetSelected = Number(this.#settings.getPage().widgetId) >= 0;
  }

  async startAction(action: QuickAction): Promise<void> {
    await this.#startStep({ action, pending: [], followed: [] });
  }

  /** Runs an action that the page has dispatched. If it contains no values, the user must select them. */
  async runDispatchedAction(dispatched: DispatchedAction | undefined): Promise<void> {
    if (dispatched === this.#dispatched) return;
    this.#dispatched = dispatched;
    const dispatchedAction = readDispatchedAction(dispatched);
    if (!dispatchedAction) return;
    await this.actionList.load();
    const action = this.actionList.findAction(dispatchedAction);
    // By now, the page may have dispatched another action.
    if (!action || dispatched !== this.#dispatched) return;
    const widgetId = this.#findWidgetByProfile(dispatchedAction);
    await this.#startStep({ action, dispatchedAction, widgetId, pending: [], followed: [] });
  }

  #findWidgetByProfile({ profile = "" }: DispatchedAction): WidgetId | undefined {
    const { profileMap, availableWidgets } = this.#settings.getPage();
    const widgetId = Object.hasOwn(profileMap, profile) ? profileMap[profile] : undefined;
    // The widget may have been removed since. Some pages don't list their widgets, or only their titles.
    const isThere = availableWidgets.some(({ id }) => id == null || isSameId(id, widgetId));
    return isThere || availableWidgets.length === 0 ? widgetId : undefined;
  }

  /**
   * Sends a single value at once. Several values are only sent when the user confirms them, or deselects one.
   */
  async selectOptions(options: readonly ValueOption[]): Promise<void> {
    const isAdded = options.length > this.selectedOptions.length;
    this.selectedOptions = options;
    if (options.length === 0 || (this.selectedAction?.isMultiSelect && isAdded)) return;
    await this.submitSelection();
  }

  setTypedText(text: string): void {
    this.typedText = text;
  }

  /**
   * Stores the typed text if the options are still loading. The matching option is selected when they have
   * loaded.
   */
  confirmTypedText(): void {
    if (!this.isLoading || this.typedText.trim() === "") return;
    this.#typedAhead = [...this.#typedAhead, this.typedText];
    this.typedText = "";
  }

  async submitSelection(): Promise<void> {
    const { step } = this;
    if (this.isLoading) this.#isConfirmed = true;
    if (!step || this.isLoading || this.isSubmitting) return;
    const kind = actionKinds[step.action.key];
    // Nothing is selected, so the following actions can't run either.
    if (kind && "fetch" in kind && this.selectedOptions.length === 0)
      return this.#endActionSeries();
    await this.#runStep(
      step,
      this.selectedOptions.map(({ entry }) => entry),
    );
  }

  async #startStep(newStep: Omit<Step, "isOpen">): Promise<void> {
    const { action, followed } = newStep;
    const following = followed.includes(action) ? [] : this.actionList.findFollowingActions(action);
    const selectedWidgetId = action.isWidgetAction ? this.#settings.getPage().widgetId : undefined;
    const step = {
      ...newStep,
      // The values belong to this widget, even if the page selects another one meanwhile.
      widgetId: newStep.widgetId ?? selectedWidgetId,
      isOpen: makeDashboardOpenCheck(),
      pending: [...following, ...newStep.pending],
      followed: [...followed, action],
    };
    this.#setStep(step);
    const kind = actionKinds[action.key];
    if (kind && "fetch" in kind) return this.#loadOptions(step, kind);
    if (!action.isParameterized) await this.#runStep(step, []);
  }

  /**
   * Loads the values for an action. If the page has already selected some, they are sent without asking the
   * user.
   */
  async #loadOptions(step: Step, { fetch, label, findPresets }: ChoiceKind): Promise<void> {
    this.isLoading = true;
    const { entries, message } = await fetch(this.#createTask(step)).then(
      (found) => ({ entries: found, message: undefined }),
      (failure) => ({ entries: [], message: getMessageOrRedirect(failure) }),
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
    const presetValues = presets?.filter((entry) => entry !== undefined) ?? [];
    if (presetValues.length > 0) return this.#runStep(step, presetValues);
    if (step.action.isParameterized) return this.#selectTypedAheadOptions();
    // For this action, the picker shows neither a list nor a message. Therefore, the page must show the
    // message.
    if (!message) return this.#startNextStep(step);
    reportFailure({ message });
    this.#endActionSeries();
  }

  /**
   * Selects the options that match the texts in `#typedAhead`. They are only submitted if each text has a
   * match.
   */
  async #selectTypedAheadOptions(): Promise<void> {
    const found = this.#typedAhead.flatMap((text) => this.#findMatchingOptions(text)[0] ?? []);
    if (found.length === 0) return;
    const isAll = found.length === this.#typedAhead.length;
    this.selectedOptions = this.selectedAction?.isMultiSelect
      ? [...new Set(found)]
      : found.slice(0, 1);
    if (isAll && (this.#isConfirmed || !this.selectedAction?.isMultiSelect))
      await this.submitSelection();
  }

  #findMatchingOptions(text: string): readonly ValueOption[] {
    return flattenOptions(findOptions(this.options, text));
  }

  async #runStep(step: Step, values: readonly ActionValue[]): Promise<void> {
    // Values that were selected for one dashboard must not change another one.
    if (!step.isOpen()) return this.#endActionSeries();
    this.isSubmitting = true;
    try {
      const nextStep = await this.#runAction(step, values);
      if (this.step === step) await this.#startNextStep(nextStep);
    } catch (failure) {
      reportFailure(failure);
      // The following actions could change something else than the user wants.
      if (this.step === step) this.#endActionSeries();
    }
  }

  /** Runs an action. Returns the step with everything that the following actions need. */
  async #runAction(step: Step, values: readonly ActionValue[]): Promise<Step> {
    const { action, dispatchedAction } = step;
    const { hostApi } = this.#settings;
    const kind = actionKinds[action.key];
    const task = this.#createTask(step);
    if (!kind) return step;
    if ("perform" in kind) {
      const created = await kind.perform(task);
      if (created === undefined) return step;
      if (dispatchedAction?.profile) task.page.profileMap[dispatchedAction.profile] = created;
      if (!task.isAbandoned()) void focusWidget(hostApi, created);
      return { ...step, widgetId: created };
    }
    if (dispatchedAction) {
      await focusWidget(hostApi, task.page.widgetId);
      if (task.isAbandoned()) return step;
    }
    await kind.submit(task, values);
    return action.key === "CREATE_FILTER" ? { ...step, selectedKeyDimCreated: values[0] } : step;
  }

  async #startNextStep(step: Step): Promise<void> {
    const [action, ...pending] = step.pending;
    if (!action) return this.#endActionSeries();
    await this.#startStep({ ...step, action, pending });
  }

  #createTask(step: Step): Task {
    const { action, selectedKeyDimCreated } = step;
    const { hostApi, getPage } = this.#settings;
    const currentPage = getPage();
    const page = { ...currentPage, widgetId: step.widgetId ?? currentPage.widgetId };
    return { action, selectedKeyDimCreated, hostApi, page, isAbandoned: () => this.step !== step };
  }

  #endActionSeries(): void {
    this.cancelAction();
    this.#settings.onEnd();
  }

  #setStep(step: Step | undefined): void {
    this.step = step;
    this.options = [];
    this.selectedOptions = [];
    this.typedText = "";
    this.#typedAhead = [];
    this.#isConfirmed = false;
    this.message = undefined;
    this.isLoading = false;
    this.isSubmitting = false;
    this.resetCount += 1;
  }
}
