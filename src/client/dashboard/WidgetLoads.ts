import { observable } from "mobx";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { isPutOff, isRefusal, isUntold } from "../connection/Failure.ts";
import { SlotLayout } from "../layouts/slots/SlotLayout.ts";
import type { LoadState } from "../widgets/frame/FrameHost.ts";
import { viewOf } from "../widgets/viewOf.ts";
import type { Widget } from "../widgets/Widget.ts";
import { typeOf } from "../widgets/widgetTypes.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { Updated } from "./Updates.ts";

/**
 * A server that has too much to do is left alone for these times, each up to twice as long. Most are back in
 * a moment, and some start anew.
 */
const BUSY_PAUSES_MS = [1000, 5000];

/**
 * Browsers may open only six connections to a server. One is for alerts, and one for all else: behind
 * widgets that take minutes, the question for the session would wait until it seems lost.
 */
const AT_ONCE = 4;

/** What is known of a widget that lacks its data, beside what the server says of it. */
type State =
  | LoadState
  | "outdated"
  /** Others come first, or the server had too much to do: it is asked in a moment. */
  | "waiting";

/** Fetches the data of widgets that came without any, as soon as they are seen. */
export class WidgetLoads {
  readonly #dashboard: Dashboard;
  readonly #states = observable.map<Widget, State>([], { deep: false });
  #asking = 0;
  /** Questions that go out once another one is answered. */
  readonly #waiting: (() => void)[] = [];

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    observeFields(this);
  }

  /** What is loaded stays readable until newer data have come. */
  stateOf(widget: Widget): LoadState | undefined {
    const state = this.#states.get(widget);
    if (state === "outdated" || widget.isLoaded) return undefined;
    return state === "waiting" ? "loading" : state;
  }

  /** The server has yet to tell its present figures, or can't. */
  isOutdated(widget: Widget): boolean {
    return !widget.isLoaded && (this.#states.has(widget) || this.#isMissing(widget));
  }

  /** What the widget shows is not true any more. */
  outdate(widget: Widget): void {
    if (!staysReadable(widget)) widget.isLoaded = false;
    // What is on its way tells by itself whether it is still true.
    if (this.#states.get(widget) !== "loading") this.#states.set(widget, "outdated");
  }

  /** It shows all that there is to be had. */
  note(widget: Widget): void {
    widget.isLoaded = true;
    this.#states.delete(widget);
  }

  /** Fetches what has come into view. */
  loadVisible(): void {
    const { interaction, isOffline, layout } = this.#dashboard;
    if (isOffline) return;
    const visible = new Set([...layout.visibleWidgets, ...interaction.dates.onPage]);
    // What failed gets another try when it is seen again, not whenever something else arrives.
    this.forgetFailures((widget) => !visible.has(widget));
    const missing = [...visible].filter(this.#isMissing);
    if (missing.length > 0) void this.#loadAll(missing);
  }

  /** One widget no longer fills the page, for which alone the server has worked so far. */
  async loadBeside(restored: Widget): Promise<void> {
    const others = this.#dashboard.layout.visibleWidgets.filter((widget) => widget !== restored);
    if (others.length === 0) return;
    const widgetIds = JSON.stringify(others.map(({ id }) => id));
    await this.#loadAll(others, { isSingleLayout: false, widgetIds });
  }

  /** The connection is back: what failed may well arrive now. */
  retry(): void {
    this.forgetFailures();
    this.loadVisible();
  }

  forgetFailures(isOver: (widget: Widget) => boolean = () => true): void {
    for (const [widget, state] of this.#states) {
      const hasFailed = typeof state === "object" || state === "waiting";
      if (hasFailed && isOver(widget)) this.#states.set(widget, "outdated");
    }
  }

  /** Its user asks for one that has failed. If that arrives now, the others may, too. */
  async load(widget: Widget): Promise<void> {
    if (this.#states.get(widget) === "loading") return;
    await this.#loadAll([widget]);
    if (!this.#states.has(widget)) this.retry();
  }

  readonly #isMissing = (widget: Widget): boolean => {
    const state = this.#states.get(widget);
    if (state || widget.isLoaded) return state === "outdated";
    const { features, layout } = this.#dashboard;
    // Without the feature, the data of fixed slots come all at once, whatever is said of them.
    const isLazy = features.hasFeature("lazyLoadWidgets") || !(layout instanceof SlotLayout);
    return isLazy || layout.filling.includes(widget);
  };

  readonly #isWaiting = (widget: Widget): boolean => this.#states.get(widget) === "waiting";

  /** One question for all that came into view together, and one more for each that did not come. */
  async #loadAll(widgets: readonly Widget[], fields?: RequestFields): Promise<void> {
    const left = await this.#ask(widgets, fields);
    const lost = await Promise.all(left.map((widget) => this.#ask([widget])));
    for (const widget of lost.flat()) this.#miss(widget);
  }

  /** There is no more to be had. Figures from before a change must not pass for new ones. */
  #miss(widget: Widget): void {
    const hasOld = !typeOf(widget).isSelfContained && viewOf(widget) !== "overview";
    if (hasOld) this.#giveUp(widget, { failure: this.#dashboard.texts.NO_DATA_AVAILABLE });
    else this.note(widget);
  }

  /** Gives those that are worth a question of their own. They go on loading. */
  async #ask(
    wanted: readonly Widget[],
    fields?: RequestFields,
    pauses: readonly number[] = BUSY_PAUSES_MS,
  ): Promise<readonly Widget[]> {
    for (const widget of wanted) this.#states.set(widget, "waiting");
    const { widgets, answer } = await this.#inTurn(() => this.#fetch(wanted, fields));
    if (!answer) return [];
    if (answer.ok) return this.#take(widgets, answer);
    if (isPutOff(answer) && pauses.length > 0) return this.#askLater(widgets, fields, pauses);
    // One that the server can't work out, or not in time, must not take the others with it.
    if ((isRefusal(answer) || isUntold(answer)) && widgets.length > 1) return widgets;
    for (const widget of widgets) {
      this.#giveUp(widget, answer.message ? { failure: answer.message } : "outdated");
    }
    return [];
  }

  /** Asks for those that have neither come meanwhile nor gone out of view. */
  async #fetch(wanted: readonly Widget[], fields?: RequestFields) {
    const widgets = wanted.filter(this.#isWaiting);
    if (widgets.length === 0) return { widgets };
    for (const widget of widgets) this.#states.set(widget, "loading");
    // A renewed session fetches by itself what is missing.
    const options = { mask: false, isRepeatable: true } as const;
    const answer = await this.#dashboard.refresh(fields ?? nameWidgets(widgets), options);
    // So it does with those whose turn would come only now.
    if (!answer.ok && answer.reason === "session") this.forgetFailures(this.#isWaiting);
    return { widgets, answer };
  }

  async #inTurn<Result>(ask: () => Promise<Result>): Promise<Result> {
    if (this.#asking < AT_ONCE) this.#asking += 1;
    else await new Promise<void>((go) => this.#waiting.push(go));
    try {
      return await ask();
    } finally {
      const goOn = this.#waiting.shift();
      if (goOn) goOn();
      else this.#asking -= 1;
    }
  }

  /** What is fetched before, as when the line is back, waits no more. */
  async #askLater(
    widgets: readonly Widget[],
    fields: RequestFields | undefined,
    [pauseMs = 0, ...later]: readonly number[],
  ): Promise<readonly Widget[]> {
    for (const widget of widgets) this.#giveUp(widget, "waiting");
    await new Promise((resolve) => setTimeout(resolve, pauseMs * (1 + Math.random())));
    if (this.#dashboard.closed.aborted) return [];
    const waiting = widgets.filter(this.#isWaiting);
    return waiting.length > 0 ? this.#ask(waiting, fields, later) : [];
  }

  /**
   * Gives those that did not come, though others did: a server may take one widget at a time (strict:
   * `loadsTooMany`).
   */
  #take(widgets: readonly Widget[], { brought, isNews }: Updated): readonly Widget[] {
    const left = widgets.filter(({ id }) => isNews(id) && brought.size > 0 && !brought.has(id));
    for (const widget of widgets) {
      if (!isNews(widget.id)) this.#giveUp(widget, "outdated");
      else if (brought.has(widget.id)) this.note(widget);
      else if (!left.includes(widget)) this.#miss(widget);
    }
    this.loadVisible();
    return left;
  }

  /** The question has brought nothing. Another answer may have done so meanwhile. */
  #giveUp(widget: Widget, state: State): void {
    if (widget.isLoaded && !staysReadable(widget)) this.#states.delete(widget);
    else this.#states.set(widget, state);
  }
}

/** Texts and pictures do, whatever becomes of the question for newer ones. */
function staysReadable(widget: Widget): boolean {
  return typeOf(widget).hasNoHeader === true;
}

function nameWidgets(widgets: readonly Widget[]): RequestFields {
  const [first, ...others] = widgets.map(({ id }) => id);
  return others.length === 0
    ? { widgetId: first }
    : { widgetIds: JSON.stringify([first, ...others]) };
}
