import { observable } from "mobx";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { isRefusal, isRejectedByBusyServer, isResultUnknown } from "../connection/Failure.ts";
import { SlotLayout } from "../layouts/slots/SlotLayout.ts";
import type { LoadState } from "../widgets/frame/FrameHost.ts";
import { viewOf } from "../widgets/viewOf.ts";
import type { Widget } from "../widgets/Widget.ts";
import { widgetTypeOf } from "../widgets/widgetTypes.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { UpdateResult } from "./DashboardUpdater.ts";

/**
 * The pauses before a request to an overloaded server is repeated. Each is extended by a random time, at most
 * to the double. Most servers recover during the first pause, and those that restart during the second one.
 */
const RETRY_DELAYS_MS = [1000, 5000];

/**
 * Browsers open at most six connections to a server. One is for alerts. Another one must stay free, because
 * the check of the session would otherwise wait behind slow widgets until the session seems lost.
 */
const MAX_PARALLEL_REQUESTS = 4;

/** The state of a widget whose data is missing or outdated. */
type State =
  | LoadState
  | "outdated"
  /** The request is delayed, because other widgets come first or the server was overloaded. */
  | "waiting";

/**
 * Loads the data of widgets when the user sees them. Until then, the server has only sent their titles and
 * settings.
 */
export class WidgetLoader {
  readonly #dashboard: Dashboard;
  readonly #states = observable.map<Widget, State>([], { deep: false });
  #runningRequests = 0;
  /**
   * Functions that each send a waiting request. When another request has been answered, the next function is
   * called.
   */
  readonly #queue: (() => void)[] = [];

  constructor(dashboard: Dashboard) {
    this.#dashboard = dashboard;
    observeFields(this);
  }

  /** Undefined if the widget shows valid content, even if newer content is loading. */
  loadStateOf(widget: Widget): LoadState | undefined {
    const state = this.#states.get(widget);
    if (state === "outdated" || widget.isLoaded) return undefined;
    return state === "waiting" ? "loading" : state;
  }

  /** Whether the widget lacks its current figures. They may be loading, or have failed to load. */
  isOutdated(widget: Widget): boolean {
    return !widget.isLoaded && (this.#states.has(widget) || this.#needsLoading(widget));
  }

  /** Call when the content of a widget is no longer valid. */
  markOutdated(widget: Widget): void {
    if (!staysVisibleWhenOutdated(widget)) widget.isLoaded = false;
    // If the widget is already loading, don't request it twice: its answer is checked when it arrives.
    if (this.#states.get(widget) !== "loading") this.#states.set(widget, "outdated");
  }

  /** Call when a widget has all data that the server can provide. */
  markLoaded(widget: Widget): void {
    widget.isLoaded = true;
    this.#states.delete(widget);
  }

  /** Loads the visible widgets whose data is missing or outdated. */
  loadVisibleWidgets(): void {
    const { interaction, isOffline, layout } = this.#dashboard;
    if (isOffline) return;
    const visible = new Set([
      ...layout.visibleWidgets,
      ...interaction.selectedDates.widgetsInOpenComparison,
    ]);
    // Only reset the failures of hidden widgets, so that they are requested when they come back into view.
    // Otherwise, each answer about another widget would repeat the failed requests.
    this.resetFailures((widget) => !visible.has(widget));
    const missing = [...visible].filter(this.#needsLoading);
    if (missing.length > 0) void this.#loadWidgets(missing);
  }

  /**
   * Call when this widget no longer fills the page. Loads all other visible widgets, which the server has not
   * calculated until now.
   */
  async loadWidgetsExcept(restoredWidget: Widget): Promise<void> {
    const others = this.#dashboard.layout.visibleWidgets.filter(
      (widget) => widget !== restoredWidget,
    );
    if (others.length === 0) return;
    const widgetIds = JSON.stringify(others.map(({ id }) => id));
    await this.#loadWidgets(others, { isSingleLayout: false, widgetIds });
  }

  /** Loads failed widgets again, for example because the connection is back. */
  retryFailedWidgets(): void {
    this.resetFailures();
    this.loadVisibleWidgets();
  }

  resetFailures(isIncluded: (widget: Widget) => boolean = () => true): void {
    for (const [widget, state] of this.#states) {
      const hasFailed = typeof state === "object" || state === "waiting";
      if (hasFailed && isIncluded(widget)) this.#states.set(widget, "outdated");
    }
  }

  /**
   * Call when the user wants to load a failed widget again. If this works, loads all other failed widgets,
   * too.
   */
  async reloadFailedWidget(widget: Widget): Promise<void> {
    if (this.#states.get(widget) === "loading") return;
    await this.#loadWidgets([widget]);
    if (!this.#states.has(widget)) this.retryFailedWidgets();
  }

  readonly #needsLoading = (widget: Widget): boolean => {
    const state = this.#states.get(widget);
    if (state || widget.isLoaded) return state === "outdated";
    const { features, layout } = this.#dashboard;
    // Servers without `lazyLoadWidgets` have already sent the data of all slots, even if they describe a
    // widget as not loaded.
    const isLazy = features.hasFeature("lazyLoadWidgets") || !(layout instanceof SlotLayout);
    return isLazy || layout.pageFillingWidgets.includes(widget);
  };

  readonly #isWaiting = (widget: Widget): boolean => this.#states.get(widget) === "waiting";

  /** Requests these widgets together. Those that are missing in the answer are then requested one by one. */
  async #loadWidgets(widgets: readonly Widget[], fields?: RequestFields): Promise<void> {
    const missing = await this.#requestWidgets(widgets, fields);
    const stillMissing = await Promise.all(missing.map((widget) => this.#requestWidgets([widget])));
    for (const widget of stillMissing.flat()) this.#markDataMissing(widget);
  }

  /**
   * Call when the server has no data for a widget. If the widget still shows old figures, they are replaced
   * by a message, so that users don't take them for current ones.
   */
  #markDataMissing(widget: Widget): void {
    const hasOldFigures = !widgetTypeOf(widget).showsNoFigures && viewOf(widget) !== "overview";
    if (hasOldFigures)
      this.#markNotLoaded(widget, { failure: this.#dashboard.texts.NO_DATA_AVAILABLE });
    else this.markLoaded(widget);
  }

  /** Returns the widgets that should be requested separately. They remain in the loading state. */
  async #requestWidgets(
    requested: readonly Widget[],
    fields?: RequestFields,
    pauses: readonly number[] = RETRY_DELAYS_MS,
  ): Promise<readonly Widget[]> {
    for (const widget of requested) this.#states.set(widget, "waiting");
    const { widgets, answer } = await this.#runWhenFree(() =>
      this.#requestWaitingWidgets(requested, fields),
    );
    if (!answer) return [];
    if (answer.ok) return this.#updateLoadStates(widgets, answer);
    if (isRejectedByBusyServer(answer) && pauses.length > 0)
      return this.#retryLater(widgets, fields, pauses);
    // If the server can't calculate one of the widgets in time, the whole request fails. So request each
    // widget separately.
    if ((isRefusal(answer) || isResultUnknown(answer)) && widgets.length > 1) return widgets;
    for (const widget of widgets) {
      this.#markNotLoaded(widget, answer.message ? { failure: answer.message } : "outdated");
    }
    return [];
  }

  /** Requests only the widgets that are still waiting. The others have loaded or gone out of view by now. */
  async #requestWaitingWidgets(requested: readonly Widget[], fields?: RequestFields) {
    const widgets = requested.filter(this.#isWaiting);
    if (widgets.length === 0) return { widgets };
    for (const widget of widgets) this.#states.set(widget, "loading");
    const options = { mask: false, isRepeatable: true } as const;
    const answer = await this.#dashboard.refresh(fields ?? widgetIdFields(widgets), options);
    // The session is lost. Don't request the waiting widgets now, because the dashboard loads all missing
    // widgets as soon as there is a new session.
    if (!answer.ok && answer.reason === "session") this.resetFailures(this.#isWaiting);
    return { widgets, answer };
  }

  async #runWhenFree<Result>(sendRequest: () => Promise<Result>): Promise<Result> {
    if (this.#runningRequests < MAX_PARALLEL_REQUESTS) this.#runningRequests += 1;
    else await new Promise<void>((start) => this.#queue.push(start));
    try {
      return await sendRequest();
    } finally {
      const startNext = this.#queue.shift();
      if (startNext) startNext();
      else this.#runningRequests -= 1;
    }
  }

  /**
   * Repeats a request after a pause. Leaves out the widgets that were loaded or repeated during the pause.
   */
  async #retryLater(
    widgets: readonly Widget[],
    fields: RequestFields | undefined,
    [pauseMs = 0, ...later]: readonly number[],
  ): Promise<readonly Widget[]> {
    for (const widget of widgets) this.#markNotLoaded(widget, "waiting");
    await new Promise((resolve) => setTimeout(resolve, pauseMs * (1 + Math.random())));
    if (this.#dashboard.closed.aborted) return [];
    const waiting = widgets.filter(this.#isWaiting);
    return waiting.length > 0 ? this.#requestWidgets(waiting, fields, later) : [];
  }

  /**
   * Records which widgets have loaded. Returns those that the answer lacks, because some servers load only
   * one widget per request (strict: `requestsTooManyWidgets`).
   */
  #updateLoadStates(
    widgets: readonly Widget[],
    { loadedIds, isCurrentFor }: UpdateResult,
  ): readonly Widget[] {
    const missing = widgets.filter(
      ({ id }) => isCurrentFor(id) && loadedIds.size > 0 && !loadedIds.has(id),
    );
    for (const widget of widgets) {
      if (!isCurrentFor(widget.id)) this.#markNotLoaded(widget, "outdated");
      else if (loadedIds.has(widget.id)) this.markLoaded(widget);
      else if (!missing.includes(widget)) this.#markDataMissing(widget);
    }
    this.loadVisibleWidgets();
    return missing;
  }

  /**
   * Call when a request has not loaded the widget. Does nothing if another answer has loaded it in the
   * meantime.
   */
  #markNotLoaded(widget: Widget, state: State): void {
    if (widget.isLoaded && !staysVisibleWhenOutdated(widget)) this.#states.delete(widget);
    else this.#states.set(widget, state);
  }
}

/** Texts and images stay visible until newer content has loaded, even if that fails. */
function staysVisibleWhenOutdated(widget: Widget): boolean {
  return widgetTypeOf(widget).hidesTitle === true;
}

function widgetIdFields(widgets: readonly Widget[]): RequestFields {
  const [first, ...others] = widgets.map(({ id }) => id);
  return others.length === 0
    ? { widgetId: first }
    : { widgetIds: JSON.stringify([first, ...others]) };
}
