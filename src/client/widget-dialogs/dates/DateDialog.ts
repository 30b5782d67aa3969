import { isObject, type JsonObject, toObject } from "../../../shared/core/json.ts";
import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { dateFormatsOf } from "../../../shared/text/dateFormats.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DialogOptions, WidgetDialog } from "../DialogCard.ts";
import {
  type DateSetup,
  type ListedSetup,
  listDateSetups,
  readDateSetupOptions,
} from "./DateSetup.ts";
import { DateSetupEditor } from "./DateSetupEditor.ts";
import { listNamedDateSetups, saveDateSetups } from "./saveDateSetups.ts";

interface Options extends DialogOptions {
  /** The index of a date setup. If it is set, the dialog shows only this one, without the list of all. */
  readonly index?: number;
}

/** The date setup that the user is editing, and all date setups of its widget. */
interface OpenSetup {
  readonly editor: DateSetupEditor;
  /** All date setups. Undefined if the server has not sent them. Then, changes can't be applied. */
  readonly dateSetups: readonly DateSetup[] | undefined;
}

interface PendingSetups {
  /** The date setups that the user has changed or added, by their index. */
  readonly editors: ReadonlyMap<number, DateSetupEditor>;
  /** All date setups of the widget, including the user's changes. Undefined if there are no changes. */
  readonly dateSetups: readonly DateSetup[] | undefined;
}

/**
 * The dialog for the dates of a widget. Some widgets can have several date setups, which the dialog lists
 * first. The server calculates all dates, so each edit is sent to it, but the widget only changes when the
 * user applies the dialog.
 */
export class DateDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #hasList: boolean;
  readonly #openRequest = new LatestRequest();
  readonly name = "dateDialog";
  readonly changesOnBack = "apply";
  readonly widget: Widget;
  readonly panel: Panel;
  /** The index of the date setup that is open or loading. Undefined while the list is visible. */
  dateSetupIndex: number | undefined = undefined;
  currentSetup: OpenSetup | undefined = undefined;
  /** The name that the user is typing for the open date setup. Undefined if the user isn't renaming it. */
  newSetupName: string | undefined = undefined;
  /** The message if the date setup could not be loaded. It can be empty. */
  failureMessage: string | undefined = undefined;
  pendingSetups: PendingSetups = { editors: new Map(), dateSetups: undefined };
  /** The value that `pendingSetups` had when the user opened the current date setup. "Cancel" restores it. */
  #pendingSetupsBefore = this.pendingSetups;

  constructor(app: App, dashboard: Dashboard, widget: Widget, options: Options = {}) {
    const { panel, index, previousDialog } = options;
    this.#app = app;
    this.#dashboard = dashboard;
    this.#hasList = index === undefined && widget.kind === "multicomparative";
    this.widget = widget;
    observeFields(this, { panel: false });
    this.panel = panel ?? new Panel(this);
    const initialIndex = this.#hasList ? this.#findLastOpenIndex(previousDialog) : (index ?? 0);
    if (initialIndex !== undefined) void this.openSetup(initialIndex);
  }

  /** All date setups of the widget, including changes that are not applied yet. */
  get listedSetups(): readonly ListedSetup[] {
    const { editors } = this.pendingSetups;
    const existing = listDateSetups(this.widget);
    const added = [...editors.keys()].filter((number) =>
      existing.every(({ index }) => index !== number),
    );
    return [...existing, ...added.map((index) => ({ index, label: "" }))].map(
      ({ index, label }) => ({
        index,
        label: editors.get(index)?.title ?? label,
      }),
    );
  }

  get isChanged(): boolean {
    return this.pendingSetups.editors.size > 0 || Boolean(this.newSetupName);
  }

  /** Only some widgets can have several date setups. Only these have names. */
  get canRenameSetup(): boolean {
    return this.widget.kind === "multicomparative";
  }

  get backAction(): (() => void) | undefined {
    return this.#canReturnToList && this.newSetupName === undefined ? this.returnToList : undefined;
  }

  get #canReturnToList(): boolean {
    return this.#hasList && this.dateSetupIndex !== undefined;
  }

  async openSetup(index: number): Promise<void> {
    const signal = this.#openRequest.nextSignal();
    this.dateSetupIndex = index;
    this.currentSetup = undefined;
    this.newSetupName = undefined;
    this.failureMessage = undefined;
    this.#pendingSetupsBefore = this.pendingSetups;
    const { dateSetups } = this.pendingSetups;
    const editor = this.pendingSetups.editors.get(index);
    if (editor) {
      this.currentSetup = { editor, dateSetups };
      return;
    }
    const isNew = this.#hasList && !this.listedSetups.some((setup) => setup.index === index);
    const answer = await this.#requestSetup(
      { isInitial: true, dateSetupIndex: index },
      { mask: false },
    );
    if (signal.aborted) return;
    const opened = answer.ok ? this.#readSetup(answer.data) : undefined;
    if (!opened) {
      this.failureMessage = answer.ok ? "" : answer.message;
      return;
    }
    this.currentSetup = {
      ...opened,
      dateSetups: this.#mergePendingSetups(dateSetups, opened.dateSetups, index),
    };
    // A new date setup counts as a change, so that the user can apply it without editing it.
    if (isNew) this.#addPendingSetup(this.currentSetup);
  }

  /** Adds a date setup and opens it. The server chooses its first dates. */
  addSetup(): void {
    void this.openSetup(Math.max(-1, ...this.listedSetups.map(({ index }) => index)) + 1);
  }

  retryLoading(): void {
    void this.openSetup(this.dateSetupIndex ?? 0);
  }

  /**
   * Asks the user, and then removes a date setup at once. Changes to the other date setups are then applied,
   * too.
   */
  async removeSetup({ index, label }: ListedSetup): Promise<void> {
    const { messages, texts } = this.#app;
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(label));
    if (!(await messages.confirm("", question))) return;
    const appliedDateSetups = this.pendingSetups.dateSetups;
    const request = { dateSetupIndex: index, isRemove: true, appliedDateSetups };
    const { dateSetups } = this.widget;
    const isDone = await saveDateSetups(this.#dashboard, this.widget, request);
    // If the answer contains no date setups, the server has not removed this one.
    if (!isDone || this.widget.dateSetups === dateSetups) return;
    // Some of the remaining date setups are named after a measure. They keep this name.
    this.pendingSetups = { editors: new Map(), dateSetups: listNamedDateSetups(this.widget) };
  }

  /** Call with an empty text to start the renaming, and with undefined to cancel it. */
  setNewSetupName(newSetupName: string | undefined): void {
    this.newSetupName = newSetupName;
  }

  /** Sends the new name of the open date setup. Returns false if the server refuses it. */
  async submitSetupName(): Promise<boolean> {
    const { newSetupName = "", currentSetup } = this;
    this.newSetupName = undefined;
    await currentSetup?.editor.rename(newSetupName);
    if (this.currentSetup !== currentSetup) return true;
    this.newSetupName = newSetupName;
    return false;
  }

  /**
   * Sends an edit to the server, which calculates the new dates. If the server refuses the edit, it has no
   * effect.
   */
  editSetup(updateAction: string, dateSetup: DateSetup): Promise<void> {
    return this.panel.delayDismissUntil(this.#requestEdit(updateAction, dateSetup));
  }

  async #requestEdit(updateAction: string, dateSetup: DateSetup): Promise<void> {
    const { dateSetupIndex, currentSetup } = this;
    const appliedDateSetups = currentSetup?.dateSetups;
    const request = { updateAction, dateSetup, appliedDateSetups, dateSetupIndex };
    const answer = await this.#requestSetup(request);
    if (!answer.ok) {
      this.#app.connection.showFailure(answer);
      return;
    }
    const changed = this.#readSetup(answer.data);
    if (!changed || this.currentSetup !== currentSetup) return;
    this.currentSetup = changed;
    this.#addPendingSetup(changed);
  }

  /**
   * "Cancel" in an open date setup reverts the changes to it, and returns to the list. Returns false if the
   * whole dialog must close.
   */
  closeInnerPart(cause: "apply" | "cancel"): boolean {
    if (cause === "apply" || !this.#canReturnToList) return false;
    this.pendingSetups = this.#pendingSetupsBefore;
    this.returnToList();
    return true;
  }

  /** Returns to the list of date setups. `pendingSetups` keeps the changes until the user applies them. */
  returnToList(): void {
    this.#openRequest.abort();
    this.dateSetupIndex = undefined;
    this.currentSetup = undefined;
    this.newSetupName = undefined;
    this.failureMessage = undefined;
  }

  async apply(): Promise<boolean> {
    if (this.newSetupName && !(await this.submitSetupName())) return false;
    const { dateSetupIndex, currentSetup, pendingSetups, widget } = this;
    const { useDateSelector } = widget.properties ?? {};
    const appliedDateSetups = currentSetup?.dateSetups ?? pendingSetups.dateSetups;
    const request = { isSave: true, appliedDateSetups, useDateSelector, dateSetupIndex };
    const isDone = !appliedDateSetups || (await saveDateSetups(this.#dashboard, widget, request));
    if (isDone && this.#hasList) this.dateSetupIndex = undefined;
    return isDone;
  }

  /**
   * Returns the index of the date setup that was open when the user left the previous dialog, so that this
   * dialog opens it again. Undefined if the changes there were applied, because the dialog then starts with
   * the list.
   */
  #findLastOpenIndex(previousDialog: WidgetDialog | undefined): number | undefined {
    if (!(previousDialog instanceof DateDialog) || previousDialog.widget !== this.widget)
      return undefined;
    return this.listedSetups.find(({ index }) => index === previousDialog.dateSetupIndex)?.index;
  }

  #addPendingSetup({ editor, dateSetups }: OpenSetup): void {
    const { dateSetupIndex = 0, pendingSetups } = this;
    this.pendingSetups = {
      editors: new Map(pendingSetups.editors).set(dateSetupIndex, editor),
      dateSetups,
    };
  }

  /**
   * Replaces one of the pending date setups with the one in the answer, which doesn't contain the pending
   * changes to the others. If the date setup is new, it is the last one in the answer.
   */
  #mergePendingSetups(
    pendingSetups: OpenSetup["dateSetups"],
    answeredSetups: OpenSetup["dateSetups"],
    index: number,
  ): OpenSetup["dateSetups"] {
    const changedSetup = answeredSetups?.[index] ?? answeredSetups?.at(-1);
    return pendingSetups && changedSetup
      ? pendingSetups.toSpliced(index, 1, changedSetup)
      : (pendingSetups ?? answeredSetups);
  }

  #requestSetup(dateSetup: JsonObject, options?: { readonly mask: false }) {
    const fields = { widgetId: this.widget.id, dateSetup: JSON.stringify(dateSetup) };
    return this.#dashboard.requestData(fields, options);
  }

  #readSetup(answer: unknown): OpenSetup | undefined {
    const { setupData, setupDataList, dateSetups } = toObject(toObject(answer).dateSetup);
    if (!isObject(setupData)) return undefined;
    const editor = new DateSetupEditor(setupData, readDateSetupOptions(setupDataList) ?? {}, {
      panel: this.panel,
      texts: this.#app.texts,
      formats: dateFormatsOf(this.#app.entrance.language),
      sendEdit: this.editSetup,
    });
    const hasSetups = Array.isArray(dateSetups);
    return {
      editor,
      dateSetups: hasSetups ? dateSetups.filter(isObject) : this.currentSetup?.dateSetups,
    };
  }
}
