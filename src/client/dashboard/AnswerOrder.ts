import type { News } from "../widgets/news.ts";

/** A change that the server did not take. What was asked meanwhile told of it all the same. */
interface Refused {
  readonly first: number;
  readonly last: number;
  /** Undefined for a change of the whole dashboard. */
  readonly widgetId: number | undefined;
}

/**
 * What is to be done with an answer about a widget: all that it tells is known ("old"), or is over and
 * must be asked for again ("outdated"), or it counts.
 */
type Verdict = "old" | "outdated" | "current";

/**
 * Tells which answers still count. Questions about the open dashboard are counted as they are asked;
 * answers come in any order, or never.
 */
export class AnswerOrder {
  #asked = 0;
  /** The newest question that changed something. */
  #changed = 0;
  /** The newest question that was answered. */
  #heard = 0;
  /** For each widget, the newest question that has brought it. Those from the start have none. */
  readonly #brought = new Map<number, number>();
  /** Figures that were asked for before this question are out of date. */
  #freshFrom = 0;
  /** The same for single widgets. */
  readonly #freshFromIn = new Map<number, number>();
  #refused: readonly Refused[] = [];
  /** What the last question that was answered had told. */
  #known: string | undefined;
  /** A lost answer may have told which widgets are out of date: from here on, nothing was missed. */
  #trustedFrom = 0;

  /** The newest question. */
  get asked(): number {
    return this.#asked;
  }

  /** Counts one more question. */
  ask(): number {
    this.#asked += 1;
    return this.#asked;
  }

  /** The next question changes something. Gives its number. */
  change(): number {
    this.#changed = this.#asked + 1;
    return this.#changed;
  }

  /** The server knows that much by now, and has told what follows from it. */
  know(told: string): void {
    this.#known = told;
  }

  /** The answer to a question that told this was lost on its way. */
  lose(told: string): void {
    if (told !== this.#known) this.#trustedFrom = this.#asked + 1;
  }

  /** The server has heard this already, and will not say what follows from it when it is asked next. */
  overhear(told: string): void {
    if (told !== this.#known) this.#trustedFrom = this.#asked;
  }

  /** Takes note of an answer. False if a later question was answered before. */
  hear(question: number): boolean {
    if (question < this.#heard) return false;
    this.#heard = question;
    return true;
  }

  /**
   * Judges what the answer to this question tells of a widget. One that only brings more rows has no
   * place among figures that are over, nor among those on their way, which know nothing of them.
   */
  take(widgetId: number, question: number, news: News): Verdict {
    const before = this.#broughtBy(widgetId);
    if (question < before) return "old";
    // It is said of all widgets that nobody has asked for (strict: `callOthersUnloaded`).
    if (news === "outdated" && before >= this.#changed) return "old";
    if (news === "figures" || news === "outdated") this.#brought.set(widgetId, question);
    else if (news === "rows" && this.#isOver(widgetId, before)) {
      this.#freshFromIn.set(widgetId, question + 1);
    }
    return this.#isOver(widgetId, question) ? "outdated" : "current";
  }

  /** The answer to this question tells how the widget is, and none to a later one has told more. */
  isNews(widgetId: number, question: number): boolean {
    return question >= this.#broughtBy(widgetId) && !this.#isOver(widgetId, question);
  }

  /** A change was refused of which all questions since `first` told. Without a widget, it was one of all. */
  refuse(first: number, widgetId: number | undefined): void {
    this.#refused = [...this.#refused, { first, last: this.#asked, widgetId }];
  }

  /** What the widget shows tells of a change that was refused. */
  showsRefused(widgetId: number): boolean {
    return this.#isRefused(widgetId, this.#broughtBy(widgetId));
  }

  /** With this question, all figures have changed. False if that was known. */
  renewFrom(question: number): boolean {
    if (question <= this.#freshFrom) return false;
    this.#freshFrom = question;
    return true;
  }

  /** The first question after the last lost answer that had something to tell. */
  get trustedFrom(): number {
    return this.#trustedFrom;
  }

  /** The figures of the widget have changed since it came. */
  isOld(widgetId: number): boolean {
    return this.#broughtBy(widgetId) < this.#freshFrom;
  }

  #broughtBy(widgetId: number): number {
    return this.#brought.get(widgetId) ?? 0;
  }

  /** The answer to this question tells of the widget as it is no more. */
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
