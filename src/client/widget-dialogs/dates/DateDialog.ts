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
import { SetupMenu } from "./SetupMenu.ts";
import { listNamedDateSetups, saveDateSetups } from "./saveDateSetups.ts";

interface Options extends DialogOptions {
  /** Shows only this date setup, without the list. */
  readonly index?: number;
}

/** The open date setup, and all setups of its widget. */
interface OpenSetup {
  readonly menu: SetupMenu;
  /** Undefined if the server has not sent the setups. Changes can then not be applied. */
  readonly dateSetups: readonly DateSetup[] | undefined;
}

interface PendingSetups {
  /** The setups that the user has changed or added, by their index. */
  readonly menus: ReadonlyMap<number, SetupMenu>;
  /** All setups of the widget with these changes. Undefined if they are the same as at the server. */
  readonly dateSetups: readonly DateSetup[] | undefined;
}

/**
 * The dialog for the dates of a widget. If the widget can have several date setups, the dialog first lists
 * them. The server calculates all ranges, so each edit is sent to it. The widget only changes when the setups
 * are applied.
 */
export class DateDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #hasList: boolean;
  readonly #openRequest = new LatestRequest();
  readonly name = "dateDialog";
  readonly onBack = "apply";
  readonly widget: Widget;
  readonly panel: Panel;
  /** The index of the setup that is open or loading. Undefined while the list is visible. */
  dateSetupIndex: number | undefined = undefined;
  currentSetup: OpenSetup | undefined = undefined;
  /** The name that the user is typing for the open setup. Undefined if the user isn't renaming it. */
  newName: string | undefined = undefined;
  /** The message if the setup could not be loaded. It can be empty. */
  failureMessage: string | undefined = undefined;
  pendingSetups: PendingSetups = { menus: new Map(), dateSetups: undefined };
  /** The value of `pendingSetups` when the current setup was opened. "Cancel" restores it. */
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

  /** All setups of the widget, including changes that are not applied yet. */
  get listedSetups(): readonly ListedSetup[] {
    const { menus } = this.pendingSetups;
    const existing = listDateSetups(this.widget);
    const added = [...menus.keys()].filter((number) =>
      existing.every(({ index }) => index !== number),
    );
    return [...existing, ...added.map((index) => ({ index, label: "" }))].map(
      ({ index, label }) => ({
        index,
        label: menus.get(index)?.title ?? label,
      }),
    );
  }

  get isChanged(): boolean {
    return this.pendingSetups.menus.size > 0 || Boolean(this.newName);
  }

  /** The user can only name setups of widgets that can have several. */
  get canRename(): boolean {
    return this.widget.kind === "multicomparative";
  }

  get backAction(): (() => void) | undefined {
    return this.#canReturnToList && this.newName === undefined ? this.returnToList : undefined;
  }

  get #canReturnToList(): boolean {
    return this.#hasList && this.dateSetupIndex !== undefined;
  }

  async openSetup(index: number): Promise<void> {
    const signal = this.#openRequest.nextSignal();
    this.dateSetupIndex = index;
    this.currentSetup = undefined;
    this.newName = undefined;
    this.failureMessage = undefined;
    this.#pendingSetupsBefore = this.pendingSetups;
    const { dateSetups } = this.pendingSetups;
    const menu = this.pendingSetups.menus.get(index);
    if (menu) {
      this.currentSetup = { menu, dateSetups };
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
    // A new setup can be applied without further changes.
    if (isNew) this.#addPendingSetup(this.currentSetup);
  }

  /** The new setup starts with dates that the server chooses. */
  addSetup(): void {
    void this.openSetup(Math.max(-1, ...this.listedSetups.map(({ index }) => index)) + 1);
  }

  retry(): void {
    void this.openSetup(this.dateSetupIndex ?? 0);
  }

  /** Asks the user, and removes the setup at once. This also applies all other changes. */
  async removeSetup({ index, label }: ListedSetup): Promise<void> {
    const { messages, texts } = this.#app;
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(label));
    if (!(await messages.confirm("", question))) return;
    const appliedDateSetups = this.pendingSetups.dateSetups;
    const request = { dateSetupIndex: index, isRemove: true, appliedDateSetups };
    const { dateSetups } = this.widget;
    const isDone = await saveDateSetups(this.#dashboard, this.widget, request);
    // Without setups in the answer, the server has not removed any.
    if (!isDone || this.widget.dateSetups === dateSetups) return;
    // The other setups may have the names of their measures. Keep these names.
    this.pendingSetups = { menus: new Map(), dateSetups: listNamedDateSetups(this.widget) };
  }

  /** Call with undefined to cancel the renaming. */
  setNewName(newName: string | undefined): void {
    this.newName = newName;
  }

  /** Returns false if the server refuses the name. */
  async submitNewName(): Promise<boolean> {
    const { newName = "", currentSetup } = this;
    this.newName = undefined;
    await currentSetup?.menu.rename(newName);
    if (this.currentSetup !== currentSetup) return true;
    this.newName = newName;
    return false;
  }

  /**
   * Sends an edit to the server, which calculates the new ranges. If the server refuses, the edit is dropped.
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

  /** "Cancel" reverts the changes since the setup was opened, and returns to the list. */
  closeInnerPart(cause: "apply" | "cancel"): boolean {
    if (cause === "apply" || !this.#canReturnToList) return false;
    this.pendingSetups = this.#pendingSetupsBefore;
    this.returnToList();
    return true;
  }

  /** Changes stay in the list until they are applied. */
  returnToList(): void {
    this.#openRequest.abort();
    this.dateSetupIndex = undefined;
    this.currentSetup = undefined;
    this.newName = undefined;
    this.failureMessage = undefined;
  }

  async apply(): Promise<boolean> {
    if (this.newName && !(await this.submitNewName())) return false;
    const { dateSetupIndex, currentSetup, pendingSetups, widget } = this;
    const { useDateSelector } = widget.properties ?? {};
    const appliedDateSetups = currentSetup?.dateSetups ?? pendingSetups.dateSetups;
    const request = { isSave: true, appliedDateSetups, useDateSelector, dateSetupIndex };
    const isDone = !appliedDateSetups || (await saveDateSetups(this.#dashboard, widget, request));
    if (isDone && this.#hasList) this.dateSetupIndex = undefined;
    return isDone;
  }

  /**
   * Returns the index of the setup that was open when the user left the previous dialog. After changes were
   * applied, this is undefined, and the dialog starts with the list.
   */
  #findLastOpenIndex(previousDialog: WidgetDialog | undefined): number | undefined {
    if (!(previousDialog instanceof DateDialog) || previousDialog.widget !== this.widget)
      return undefined;
    return this.listedSetups.find(({ index }) => index === previousDialog.dateSetupIndex)?.index;
  }

  #addPendingSetup({ menu, dateSetups }: OpenSetup): void {
    const { dateSetupIndex = 0, pendingSetups } = this;
    this.pendingSetups = {
      menus: new Map(pendingSetups.menus).set(dateSetupIndex, menu),
      dateSetups,
    };
  }

  /**
   * The answer doesn't contain the pending changes to other setups, so only this setup is taken from it. A
   * new setup is the last one in the answer.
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
    const menu = new SetupMenu(setupData, readDateSetupOptions(setupDataList) ?? {}, {
      panel: this.panel,
      texts: this.#app.texts,
      formats: dateFormatsOf(this.#app.entrance.language),
      sendEdit: this.editSetup,
    });
    const hasSetups = Array.isArray(dateSetups);
    return {
      menu,
      dateSetups: hasSetups ? dateSetups.filter(isObject) : this.currentSetup?.dateSetups,
    };
  }
}
