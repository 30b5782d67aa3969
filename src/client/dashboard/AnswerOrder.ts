import type { AnswerContent } from "../widgets/classifyAnswer.ts";

/** A change that the server has refused. The requests with the numbers `first` to `last` contained it. */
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
  /** The number of the first request whose figures are up to date. All earlier figures are outdated. */
  #firstFreshRequest = 0;
  /** For single widgets, the number of the first request whose figures are up to date. */
  readonly #firstFreshRequestByWidget = new Map<number, number>();
  #refusedChanges: readonly RefusedChange[] = [];
  /** The steps and filters in the last request that was answered. */
  #answeredStepsAndFilters: string | undefined;
  #firstTrustedRequestNumber = 0;

  get lastRequestNumber(): number {
    return this.#lastRequestNumber;
  }

  /** Call when a request is sent. Returns its number. */
  assignRequestNumber(): number {
    this.#lastRequestNumber += 1;
    return this.#lastRequestNumber;
  }

  /** Call right before a request that changes something. Returns the number that it will get. */
  markNextRequestAsChange(): number {
    this.#lastChangeNumber = this.#lastRequestNumber + 1;
    return this.#lastChangeNumber;
  }

  /**
   * Call when a request with these steps and filters was answered. The answer also says which widgets the
   * steps and filters have made outdated.
   */
  recordReceivedAnswer(stepsAndFilters: string): void {
    this.#answeredStepsAndFilters = stepsAndFilters;
  }

  /**
   * Call when the answer to a request with these steps and filters was lost. Only that answer would have said
   * which widgets the steps and filters have made outdated.
   */
  recordLostAnswer(stepsAndFilters: string): void {
    if (stepsAndFilters !== this.#answeredStepsAndFilters)
      this.#firstTrustedRequestNumber = this.#lastRequestNumber + 1;
  }

  /**
   * Call when a request with these steps and filters has opened the dashboard again. Later answers won't say
   * which widgets the steps and filters have made outdated.
   */
  recordReopening(stepsAndFilters: string): void {
    if (stepsAndFilters !== this.#answeredStepsAndFilters)
      this.#firstTrustedRequestNumber = this.#lastRequestNumber;
  }

  /** Records an answer. Returns false if a later request was answered before. */
  recordAnswerIfNewest(requestNumber: number): boolean {
    if (requestNumber < this.#lastAnsweredNumber) return false;
    this.#lastAnsweredNumber = requestNumber;
    return true;
  }

  /**
   * Decides what to do with the part of an answer that describes a widget. If the answer only adds rows to
   * outdated figures, the widget must be loaded again, even if it is already loading.
   */
  checkWidgetAnswer(widgetId: number, requestNumber: number, content: AnswerContent): Verdict {
    const before = this.#requestThatLoaded(widgetId);
    if (requestNumber < before) return "old";
    // Servers mark all widgets as outdated that were not requested (strict: `addUnloadedWidgets`). Ignore
    // this unless the user has changed something since the widget was loaded.
    if (content === "outdated" && before >= this.#lastChangeNumber) return "old";
    if (content === "figures" || content === "outdated")
      this.#loadedBy.set(widgetId, requestNumber);
    else if (content === "rows" && this.#isOutdatedAnswer(widgetId, before)) {
      this.#firstFreshRequestByWidget.set(widgetId, requestNumber + 1);
    }
    return this.#isOutdatedAnswer(widgetId, requestNumber) ? "outdated" : "current";
  }

  /** Whether the answer to this request contains the current state of the widget. */
  isCurrentAnswer(widgetId: number, requestNumber: number): boolean {
    return (
      requestNumber >= this.#requestThatLoaded(widgetId) &&
      !this.#isOutdatedAnswer(widgetId, requestNumber)
    );
  }

  /**
   * Call when the server has refused a change, with the number of the first request that has sent it. Without
   * a widget, the change was about the whole dashboard.
   */
  addRefusedChange(firstRequestNumber: number, widgetId: number | undefined): void {
    this.#refusedChanges = [
      ...this.#refusedChanges,
      { first: firstRequestNumber, last: this.#lastRequestNumber, widgetId },
    ];
  }

  /** Whether the widget's figures were calculated with a change that the server has refused. */
  showsRefusedChange(widgetId: number): boolean {
    return this.#wasSentWithRefusedChange(widgetId, this.#requestThatLoaded(widgetId));
  }

  /**
   * Marks all figures as outdated that were requested before the request with this number. Returns false if
   * they already were.
   */
  markFiguresOutdatedBefore(requestNumber: number): boolean {
    if (requestNumber <= this.#firstFreshRequest) return false;
    this.#firstFreshRequest = requestNumber;
    return true;
  }

  /**
   * The number of the first request whose figures are certainly up to date. Earlier figures may be outdated,
   * because the answer that would have said so was lost.
   */
  get firstTrustedRequestNumber(): number {
    return this.#firstTrustedRequestNumber;
  }

  /** Whether the figures at the server have changed since the widget was loaded. */
  isWidgetOutdated(widgetId: number): boolean {
    return this.#requestThatLoaded(widgetId) < this.#firstFreshRequest;
  }

  #requestThatLoaded(widgetId: number): number {
    return this.#loadedBy.get(widgetId) ?? 0;
  }

  /** Whether the figures in the answer to this request are outdated. */
  #isOutdatedAnswer(widgetId: number, requestNumber: number): boolean {
    const firstFresh = Math.max(
      this.#firstFreshRequest,
      this.#firstFreshRequestByWidget.get(widgetId) ?? 0,
    );
    return requestNumber < firstFresh || this.#wasSentWithRefusedChange(widgetId, requestNumber);
  }

  #wasSentWithRefusedChange(widgetId: number, requestNumber: number): boolean {
    return this.#refusedChanges.some(
      ({ first, last, widgetId: id }) =>
        first <= requestNumber && requestNumber <= last && (id === undefined || id === widgetId),
    );
  }
}
