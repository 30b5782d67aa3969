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
  /** The newest request that changed something. */
  #lastChangeNumber = 0;
  /** The newest request that was answered. */
  #lastAnsweredNumber = 0;
  /** For each widget, the request that loaded its figures. Missing if they came when the dashboard opened. */
  readonly #loadedBy = new Map<number, number>();
  /** Figures that were requested before this request are outdated. */
  #freshFrom = 0;
  /** Like `#freshFrom`, but for single widgets. */
  readonly #freshFromByWidget = new Map<number, number>();
  #refusedChanges: readonly RefusedChange[] = [];
  /** The steps and filters that the last answered request sent. */
  #answeredChoices: string | undefined;
  #trustedFrom = 0;

  /** The number of the newest request. */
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
   * Call when a request with these steps and filters was answered. The answer also said which widgets they
   * have changed.
   */
  onAnswered(told: string): void {
    this.#answeredChoices = told;
  }

  /**
   * Call when the answer to a request with these steps and filters was lost. It may have said which widgets
   * are outdated.
   */
  onAnswerLost(told: string): void {
    if (told !== this.#answeredChoices) this.#trustedFrom = this.#lastRequestNumber + 1;
  }

  /**
   * Call when the server got these steps and filters while the dashboard was reopened. The server's next
   * answer won't say which widgets they have changed.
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
   * Decides what to do with the part of an answer that describes a widget. If this part only contains more
   * rows for outdated figures, the widget must be loaded again. Figures that are already loading lack these
   * rows, so they count as outdated, too.
   */
  checkWidgetAnswer(widgetId: number, question: number, news: AnswerContent): Verdict {
    const before = this.#requestThatLoaded(widgetId);
    if (question < before) return "old";
    // Servers call all widgets outdated that were not requested (strict: `callOthersUnloaded`). This only
    // means something after a change.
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
   * Call when the server has refused a change that all requests since `first` have sent. Without a widget,
   * the whole dashboard was changed.
   */
  addRefusedChange(first: number, widgetId: number | undefined): void {
    this.#refusedChanges = [
      ...this.#refusedChanges,
      { first, last: this.#lastRequestNumber, widgetId },
    ];
  }

  /** Whether the widget shows figures to which a refused change was applied. */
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
   * Figures that were requested before this request may be outdated. The answer that would have said so was
   * lost.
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

  /** Whether the answer to this request is outdated for the widget. */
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
