import type { AnswerContent } from "../widgets/news.ts";

/** A change that the server has refused. All requests from `first` to `last` sent it. */
interface RefusedChange {
  readonly first: number;
  readonly last: number;
  /** Undefined for a change of the whole dashboard. */
  readonly widgetId: number | undefined;
}

/**
 * What to do with an answer about a widget: ignore it ("old"), load the widget again ("outdated"), or apply
 * it ("current").
 */
type Verdict = "old" | "outdated" | "current";

/**
 * Decides which answers about the open dashboard still count. Requests are numbered in the order in which
 * they are sent, and their answers may arrive in any order, or never.
 */
export class AnswerOrder {
  #lastRequestNumber = 0;
  /** The number of the newest request that has changed something. */
  #lastChangeNumber = 0;
  /** The number of the newest request that was answered. */
  #lastAnsweredNumber = 0;
  /**
   * For each widget, the number of the request that has loaded its figures. Missing if they were loaded with
   * the dashboard.
   */
  readonly #loadedBy = new Map<number, number>();
  /** Figures are outdated if they were requested before the request with this number. */
  #freshFrom = 0;
  /** Like `#firstFreshRequest`, but for single widgets. */
  readonly #freshFromByWidget = new Map<number, number>();
  #refusedChanges: readonly RefusedChange[] = [];
  /** The steps and filters that the last answered request sent. */
  #answeredChoices: string | undefined;
  #trustedFrom = 0;

  get lastRequestNumber(): number {
    return this.#lastRequestNumber;
  }

  /** Call when a request is sent. Returns its number. */
  addRequest(): number {
    this.#lastRequestNumber += 1;
    return this.#lastRequestNumber;
  }

  /** Call right before a request that changes something. Returns the number that it will get. */
  beginChange(): number {
    this.#lastChangeNumber = this.#lastRequestNumber + 1;
    return this.#lastChangeNumber;
  }

  /**
   * Call when a request with these steps and filters was answered. The answer has also said which widgets
   * they have changed.
   */
  onAnswered(told: string): void {
    this.#answeredChoices = told;
  }

  /**
   * Call when the answer to a request with these steps and filters was lost. It might have said which widgets
   * they have changed.
   */
  onAnswerLost(told: string): void {
    if (told !== this.#answeredChoices) this.#trustedFrom = this.#lastRequestNumber + 1;
  }

  /**
   * Call when the dashboard was reopened at the server with these steps and filters. The next answer won't
   * say which widgets they have changed.
   */
  onReopened(told: string): void {
    if (told !== this.#answeredChoices) this.#trustedFrom = this.#lastRequestNumber;
  }

  /** Records an answer. Returns false if a later request was answered before. */
  recordAnswer(question: number): boolean {
    if (question < this.#lastAnsweredNumber) return false;
    this.#lastAnsweredNumber = question;
    return true;
  }

  /**
   * Decides what to do with the part of an answer that describes a widget. More rows don't match outdated
   * figures. In this case, the widget must be loaded again, even if its figures are already loading.
   */
  checkWidgetAnswer(widgetId: number, question: number, news: AnswerContent): Verdict {
    const before = this.#requestThatLoaded(widgetId);
    if (question < before) return "old";
    // Servers call all widgets outdated that were not requested (strict: `callOthersUnloaded`). Ignore this
    // unless the user has changed something since the widget was loaded.
    if (news === "outdated" && before >= this.#lastChangeNumber) return "old";
    if (news === "figures" || news === "outdated") this.#loadedBy.set(widgetId, question);
    else if (news === "rows" && this.#isOutdatedAnswer(widgetId, before)) {
      this.#freshFromByWidget.set(widgetId, question + 1);
    }
    return this.#isOutdatedAnswer(widgetId, question) ? "outdated" : "current";
  }

  /** Whether the answer to this request contains the current state of the widget. */
  isCurrentAnswer(widgetId: number, question: number): boolean {
    return (
      question >= this.#requestThatLoaded(widgetId) && !this.#isOutdatedAnswer(widgetId, question)
    );
  }

  /**
   * Call when the server has refused a change. `firstRequest` is the number of the first request that has
   * sent it. Without a widget, the change was about the whole dashboard.
   */
  addRefusedChange(first: number, widgetId: number | undefined): void {
    this.#refusedChanges = [
      ...this.#refusedChanges,
      { first, last: this.#lastRequestNumber, widgetId },
    ];
  }

  /** Whether the widget's figures were calculated with a change that the server has refused. */
  showsRefusedChange(widgetId: number): boolean {
    return this.#hasRefusedChange(widgetId, this.#requestThatLoaded(widgetId));
  }

  /**
   * Marks all figures that were requested before this request as outdated. Returns false if they already
   * were.
   */
  markOutdatedBefore(question: number): boolean {
    if (question <= this.#freshFrom) return false;
    this.#freshFrom = question;
    return true;
  }

  /**
   * Figures that were requested before the request with this number may be outdated, because an answer that
   * would have said so was lost.
   */
  get trustedFrom(): number {
    return this.#trustedFrom;
  }

  /** Whether the figures have changed since the widget was loaded. */
  isOutdated(widgetId: number): boolean {
    return this.#requestThatLoaded(widgetId) < this.#freshFrom;
  }

  #requestThatLoaded(widgetId: number): number {
    return this.#loadedBy.get(widgetId) ?? 0;
  }

  /** Whether the figures in the answer to this request are outdated. */
  #isOutdatedAnswer(widgetId: number, question: number): boolean {
    const freshFrom = Math.max(this.#freshFrom, this.#freshFromByWidget.get(widgetId) ?? 0);
    return question < freshFrom || this.#hasRefusedChange(widgetId, question);
  }

  #hasRefusedChange(widgetId: number, question: number): boolean {
    return this.#refusedChanges.some(
      ({ first, last, widgetId: id }) =>
        first <= question && question <= last && (id === undefined || id === widgetId),
    );
  }
}
