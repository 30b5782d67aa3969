import type { News } from "../widgets/news.ts";

/** A change that the server has refused. All requests from `first` to `last` sent it. */
interface Refused {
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
  #asked = 0;
  /** The newest request that changed something. */
  #changed = 0;
  /** The newest request that was answered. */
  #heard = 0;
  /** For each widget, the request that loaded its figures. Missing if they came when the dashboard opened. */
  readonly #brought = new Map<number, number>();
  /** Figures that were requested before this request are outdated. */
  #freshFrom = 0;
  /** Like `#freshFrom`, but for single widgets. */
  readonly #freshFromIn = new Map<number, number>();
  #refused: readonly Refused[] = [];
  /** The steps and filters that the last answered request sent. */
  #known: string | undefined;
  #trustedFrom = 0;

  /** The number of the newest request. */
  get asked(): number {
    return this.#asked;
  }

  /** Call when a request is sent. Returns its number. */
  ask(): number {
    this.#asked += 1;
    return this.#asked;
  }

  /** Call right before a request that changes something. Returns the number that it will get. */
  change(): number {
    this.#changed = this.#asked + 1;
    return this.#changed;
  }

  /**
   * Call when a request with these steps and filters was answered. The answer also said which widgets they
   * have changed.
   */
  know(told: string): void {
    this.#known = told;
  }

  /**
   * Call when the answer to a request with these steps and filters was lost. It may have said which widgets
   * are outdated.
   */
  lose(told: string): void {
    if (told !== this.#known) this.#trustedFrom = this.#asked + 1;
  }

  /**
   * Call when the server got these steps and filters while the dashboard was reopened. The server's next
   * answer won't say which widgets they have changed.
   */
  overhear(told: string): void {
    if (told !== this.#known) this.#trustedFrom = this.#asked;
  }

  /** Records an answer. Returns false if a later request was answered before. */
  hear(question: number): boolean {
    if (question < this.#heard) return false;
    this.#heard = question;
    return true;
  }

  /**
   * Decides what to do with the part of an answer that describes a widget. If this part only contains more
   * rows for outdated figures, the widget must be loaded again. Figures that are already loading lack these
   * rows, so they count as outdated, too.
   */
  take(widgetId: number, question: number, news: News): Verdict {
    const before = this.#broughtBy(widgetId);
    if (question < before) return "old";
    // Servers call all widgets outdated that were not requested (strict: `callOthersUnloaded`). This only
    // means something after a change.
    if (news === "outdated" && before >= this.#changed) return "old";
    if (news === "figures" || news === "outdated") this.#brought.set(widgetId, question);
    else if (news === "rows" && this.#isOver(widgetId, before)) {
      this.#freshFromIn.set(widgetId, question + 1);
    }
    return this.#isOver(widgetId, question) ? "outdated" : "current";
  }

  /** Whether the answer to this request contains the current state of the widget. */
  isNews(widgetId: number, question: number): boolean {
    return question >= this.#broughtBy(widgetId) && !this.#isOver(widgetId, question);
  }

  /**
   * Call when the server has refused a change that all requests since `first` have sent. Without a widget,
   * the whole dashboard was changed.
   */
  refuse(first: number, widgetId: number | undefined): void {
    this.#refused = [...this.#refused, { first, last: this.#asked, widgetId }];
  }

  /** Whether the widget shows figures to which a refused change was applied. */
  showsRefused(widgetId: number): boolean {
    return this.#isRefused(widgetId, this.#broughtBy(widgetId));
  }

  /**
   * Marks all figures that were requested before this request as outdated. Returns false if they already
   * were.
   */
  renewFrom(question: number): boolean {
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
  isOld(widgetId: number): boolean {
    return this.#broughtBy(widgetId) < this.#freshFrom;
  }

  #broughtBy(widgetId: number): number {
    return this.#brought.get(widgetId) ?? 0;
  }

  /** Whether the answer to this request is outdated for the widget. */
  #isOver(widgetId: number, question: number): boolean {
    const freshFrom = Math.max(this.#freshFrom, this.#freshFromIn.get(widgetId) ?? 0);
    return question < freshFrom || this.#isRefused(widgetId, question);
  }

  #isRefused(widgetId: number, question: number): boolean {
    return this.#refused.some(
      ({ first, last, widgetId: id }) =>
        first <= question && question <= last && (id === undefined || id === widgetId),
    );
  }
}
