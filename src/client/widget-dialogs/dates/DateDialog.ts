import { isObject, type JsonObject, toObject } from "../../../shared/core/json.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { dateFormatsOf } from "../../../shared/text/dateFormats.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DialogOptions, WidgetDialog } from "../DialogCard.ts";
import { type DateSetup, type ListedSetup, listDateSetups, readLists } from "./DateSetup.ts";
import { SetupMenu } from "./SetupMenu.ts";
import { nameSetups, saveDateSetups } from "./saveDateSetups.ts";

interface Options extends DialogOptions {
  /** The dialog is about this setup alone. */
  readonly index?: number;
}

/** One setup that is open, among all of its widget. */
interface OpenSetup {
  readonly menu: SetupMenu;
  /** Undefined if the server has not told them: then nothing can be applied. */
  readonly dateSetups: readonly DateSetup[] | undefined;
}

interface Waiting {
  /** The setups that were changed or added, by their numbers. */
  readonly menus: ReadonlyMap<number, SetupMenu>;
  /** All setups of the widget with these changes. Undefined as long as the server's own count. */
  readonly dateSetups: readonly DateSetup[] | undefined;
}

/**
 * The dates of a widget. Some have several setups of them, which are listed first. The server works
 * out every range: it is told each edit, and the widget follows when the setups are applied.
 */
export class DateDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #hasList: boolean;
  readonly #opening = new Latest();
  readonly name = "dateDialog";
  readonly onBack = "apply";
  readonly widget: Widget;
  readonly panel: Panel;
  /** The number of the setup that is open or being opened; undefined while they are listed. */
  dateSetupIndex: number | undefined = undefined;
  opened: OpenSetup | undefined = undefined;
  /** What the user is typing as the name of the open setup. */
  newName: string | undefined = undefined;
  /** Why the setup did not open. */
  failure: string | undefined = undefined;
  /** What waits to be applied. */
  waiting: Waiting = { menus: new Map(), dateSetups: undefined };
  /** The same, as it was before the present setup was opened. */
  #before = this.waiting;

  constructor(app: App, dashboard: Dashboard, widget: Widget, options: Options = {}) {
    const { panel, index, previous } = options;
    this.#app = app;
    this.#dashboard = dashboard;
    this.#hasList = index === undefined && widget.kind === "multicomparative";
    this.widget = widget;
    observeFields(this, { panel: false });
    this.panel = panel ?? new Panel(this);
    const first = this.#hasList ? this.#findLeft(previous) : (index ?? 0);
    if (first !== undefined) void this.open(first);
  }

  /** As they will be, once what waits is applied. */
  get listed(): readonly ListedSetup[] {
    const { menus } = this.waiting;
    const present = listDateSetups(this.widget);
    const added = [...menus.keys()].filter((number) =>
      present.every(({ index }) => index !== number),
    );
    return [...present, ...added.map((index) => ({ index, label: "" }))].map(
      ({ index, label }) => ({
        index,
        label: menus.get(index)?.title ?? label,
      }),
    );
  }

  get isChanged(): boolean {
    return this.waiting.menus.size > 0 || Boolean(this.newName);
  }

  /** Where there are several, the user can name them. */
  get canRename(): boolean {
    return this.widget.kind === "multicomparative";
  }

  /** To the list, which lies before the setup that is open. */
  get wayBack(): (() => void) | undefined {
    return this.#isFromList && this.newName === undefined ? this.returnToList : undefined;
  }

  get #isFromList(): boolean {
    return this.#hasList && this.dateSetupIndex !== undefined;
  }

  async open(index: number): Promise<void> {
    const signal = this.#opening.next();
    this.dateSetupIndex = index;
    this.opened = undefined;
    this.newName = undefined;
    this.failure = undefined;
    this.#before = this.waiting;
    const { dateSetups } = this.waiting;
    const menu = this.waiting.menus.get(index);
    if (menu) {
      this.opened = { menu, dateSetups };
      return;
    }
    const isNew = this.#hasList && !this.listed.some((setup) => setup.index === index);
    const answer = await this.#ask({ isInitial: true, dateSetupIndex: index }, { mask: false });
    if (signal.aborted) return;
    const opened = answer.ok ? this.#read(answer.data) : undefined;
    if (!opened) {
      this.failure = answer.ok ? "" : answer.message;
      return;
    }
    this.opened = { ...opened, dateSetups: this.#insertInto(dateSetups, opened.dateSetups, index) };
    // One that was added can be applied as it begins.
    if (isNew) this.#keep(this.opened);
  }

  /** One more, which begins with dates of the server's choice. */
  add(): void {
    void this.open(Math.max(-1, ...this.listed.map(({ index }) => index)) + 1);
  }

  retry(): void {
    void this.open(this.dateSetupIndex ?? 0);
  }

  /** The widget loses it at once, and gets all that waits. */
  async remove({ index, label }: ListedSetup): Promise<void> {
    const { messages, texts } = this.#app;
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(label));
    if (!(await messages.confirm("", question))) return;
    const appliedDateSetups = this.waiting.dateSetups;
    const request = { dateSetupIndex: index, isRemove: true, appliedDateSetups };
    const { dateSetups } = this.widget;
    const isDone = await saveDateSetups(this.#dashboard, this.widget, request);
    // An answer that tells no setups has removed none.
    if (!isDone || this.widget.dateSetups === dateSetups) return;
    // The others may have names now that the server does not know of yet.
    this.waiting = { menus: new Map(), dateSetups: nameSetups(this.widget) };
  }

  /** Without a name, the setup keeps the one that it has. */
  editName(newName: string | undefined): void {
    this.newName = newName;
  }

  /** False if the server refuses the name. */
  async takeName(): Promise<boolean> {
    const { newName = "", opened } = this;
    this.newName = undefined;
    await opened?.menu.rename(newName);
    if (this.opened !== opened) return true;
    this.newName = newName;
    return false;
  }

  /** Has the server work out what an edit leads to. If it refuses, nothing is left of the edit. */
  change(updateAction: string, dateSetup: DateSetup): Promise<void> {
    return this.panel.settle(this.#tryOut(updateAction, dateSetup));
  }

  async #tryOut(updateAction: string, dateSetup: DateSetup): Promise<void> {
    const { dateSetupIndex, opened } = this;
    const appliedDateSetups = opened?.dateSetups;
    const request = { updateAction, dateSetup, appliedDateSetups, dateSetupIndex };
    const answer = await this.#ask(request);
    if (!answer.ok) {
      this.#app.connection.showFailure(answer);
      return;
    }
    const changed = this.#read(answer.data);
    if (!changed || this.opened !== opened) return;
    this.opened = changed;
    this.#keep(changed);
  }

  /** Cancel gives up what was changed since the setup was opened. */
  stepBack(cause: "apply" | "cancel"): boolean {
    if (cause === "apply" || !this.#isFromList) return false;
    this.waiting = this.#before;
    this.returnToList();
    return true;
  }

  /** What was changed waits there to be applied. */
  returnToList(): void {
    this.#opening.end();
    this.dateSetupIndex = undefined;
    this.opened = undefined;
    this.newName = undefined;
    this.failure = undefined;
  }

  async apply(): Promise<boolean> {
    if (this.newName && !(await this.takeName())) return false;
    const { dateSetupIndex, opened, waiting, widget } = this;
    const { useDateSelector } = widget.properties ?? {};
    const appliedDateSetups = opened?.dateSetups ?? waiting.dateSetups;
    const request = { isSave: true, appliedDateSetups, useDateSelector, dateSetupIndex };
    const isDone = !appliedDateSetups || (await saveDateSetups(this.#dashboard, widget, request));
    if (isDone && this.#hasList) this.dateSetupIndex = undefined;
    return isDone;
  }

  /** Whoever has only looked at one of several setups goes on with it. */
  #findLeft(previous: WidgetDialog | undefined): number | undefined {
    if (!(previous instanceof DateDialog) || previous.widget !== this.widget) return undefined;
    return this.listed.find(({ index }) => index === previous.dateSetupIndex)?.index;
  }

  #keep({ menu, dateSetups }: OpenSetup): void {
    const { dateSetupIndex = 0, waiting } = this;
    this.waiting = { menus: new Map(waiting.menus).set(dateSetupIndex, menu), dateSetups };
  }

  /**
   * The setup that opens is as the widget has it; what was changed in the others still waits. One
   * that is added comes last in the answer, which knows nothing of others that were.
   */
  #insertInto(
    waiting: OpenSetup["dateSetups"],
    answered: OpenSetup["dateSetups"],
    index: number,
  ): OpenSetup["dateSetups"] {
    const opened = answered?.[index] ?? answered?.at(-1);
    return waiting && opened ? waiting.toSpliced(index, 1, opened) : (waiting ?? answered);
  }

  #ask(dateSetup: JsonObject, options?: { readonly mask: false }) {
    const fields = { widgetId: this.widget.id, dateSetup: JSON.stringify(dateSetup) };
    return this.#dashboard.ask(fields, options);
  }

  #read(answer: unknown): OpenSetup | undefined {
    const { setupData, setupDataList, dateSetups } = toObject(toObject(answer).dateSetup);
    if (!isObject(setupData)) return undefined;
    const menu = new SetupMenu(setupData, readLists(setupDataList) ?? {}, {
      panel: this.panel,
      texts: this.#app.texts,
      formats: dateFormatsOf(this.#app.entrance.language),
      change: this.change,
    });
    const isTold = Array.isArray(dateSetups);
    return { menu, dateSetups: isTold ? dateSetups.filter(isObject) : this.opened?.dateSetups };
  }
}
