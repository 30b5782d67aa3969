import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { watchDashboard } from "../../host/page.ts";
import { type Applied, hearApplied } from "../../host/widgets.ts";
import type { HandlerRequest, RequestOptions } from "../../widget/WidgetRequestQueue.ts";
import type { GridHost } from "../GridHost.ts";
import type { HiddenSums, SumFlag } from "./GridStateValue.ts";
import { LateAnswers } from "./LateAnswers.ts";
import type { Sort } from "./sort.ts";

/** What is wanted of some rows. They are named by their keys, as lines come and go. */
interface RowMarks {
  readonly keys: ReadonlySet<string>;
  readonly checked?: boolean;
  readonly expanded?: boolean;
}

/** One thing that the user has done, or that the grid needs to show. */
export interface Wish extends RequestOptions {
  readonly sort?: Sort;
  readonly page?: number;
  /** Of rows, columns or both, by something that `sort` can't tell. */
  readonly isOrder?: boolean;
  readonly rows?: RowMarks;
  readonly hidden?: HiddenSums;
  /** It only asks for what the server tells already. */
  readonly isReading?: boolean;
  /**
   * What the server is asked for when the wish has its turn; nothing if there is no need any more.
   * It is asked for again if the page has shown something else of the widget before the answer came.
   */
  describe(isRepeated: boolean): HandlerRequest | undefined;
  /** An answer that holds whatever the page has shown meanwhile. Without it, none does. */
  isTimeless?(answer: JsonObject): boolean;
  take(answer: JsonObject): void;
  refuse?(): void;
}

interface Entry extends Wish {
  /** Whether the dashboard is still there that was open then. */
  readonly isOpen: () => boolean;
  settle(isGranted: boolean): void;
}

/** The grid whose wishes they are. */
interface Around {
  /** What is needed while nothing is wished or, if it is urgent, before anything is told anew. */
  findMore(isUrgent: boolean): Wish | undefined;
  /** Rows are as before. */
  onUnmarked(): void;
  /** What is taken over may be older than what the page has shown. */
  onOutdated(): void;
  /** The grid may be another one than the page shows. */
  onUnsure(): void;
  /** Nothing is asked for any more. */
  onRest(): void;
}

/** A new title, or sums that were hidden, leave alone what is told of the grid itself. */
function mayOutdate({ answer: shown }: Applied, answer: JsonObject | undefined): boolean {
  const { swapGrid, properties } = toObject(shown);
  const told = toObject(answer?.properties);
  return Boolean(swapGrid) || Object.keys(toObject(properties)).some((name) => name in told);
}

/** A page that shows new figures all the time would keep a wish waiting for ever. */
const MOST_TURNS = 4;

/**
 * All that is wanted of a grid and that the server has not settled. It lies over what the page's record
 * knows, and is asked for in the order in which it was wanted. What is refused is taken back.
 */
export class Wishes {
  readonly #host: GridHost;
  readonly #around: Around;
  #isAsking = false;
  /** The grid may be another one than the page shows. */
  #isUnsure = false;
  /** How often something was changed: what the server has told before may be outdated. */
  changes = 0;
  /** From the first to the last. */
  list: readonly Entry[] = [];

  constructor(host: GridHost, around: Around) {
    this.#host = host;
    this.#around = around;
    observeFields(this);
  }

  /** Tells whether the server has granted it. If not, the user knows, or needs it no more. */
  add(wish: Wish): Promise<boolean> {
    return new Promise((settle) => {
      this.list = [...this.list, { ...wish, isOpen: watchDashboard(), settle }];
      void this.ask();
    });
  }

  /** The last one that says something about this. */
  find<Name extends "sort" | "page">(name: Name): Wish[Name] | undefined {
    return this.list.findLast((wish) => wish[name] !== undefined)?.[name];
  }

  /** Other rows are to come, or the same in another order. */
  get isTurning(): boolean {
    return this.list.some(({ sort, page, isOrder }) => sort || page !== undefined || isOrder);
  }

  isHidden(flag: SumFlag): boolean | undefined {
    return this.list.findLast(({ hidden }) => hidden?.[flag] !== undefined)?.hidden?.[flag];
  }

  findMark(key: string, name: "checked" | "expanded"): boolean | undefined {
    return this.list.findLast(({ rows }) => rows?.[name] !== undefined && rows.keys.has(key))
      ?.rows?.[name];
  }

  /** Asks for all that is wanted, one after the other, as each builds on those before. */
  async ask(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    const isOpen = watchDashboard();
    for (;;) {
      const [next] = this.list;
      const more = this.#findMore(next);
      const first = more ? undefined : next;
      const wish = more ?? first;
      if (!wish) break;
      const answer = await this.#send({ isOpen, ...wish });
      if (first && answer && !first.isReading) this.changes += 1;
      this.#settle(wish, answer);
      first?.settle(answer !== undefined);
      // One question after all changes tells of each. If that fails as well, the next change leads to another.
      const isLast = this.list.every(({ isReading }) => isReading);
      if (this.#isUnsure && isLast && first?.isOpen() && !first.isReading) {
        this.#isUnsure = false;
        this.#around.onUnsure();
      }
    }
    this.#isAsking = false;
    this.#around.onRest();
  }

  #findMore(next: Wish | undefined): Wish | undefined {
    if (next && !next.isReading) return undefined;
    return this.#around.findMore(next !== undefined);
  }

  /** A change has failed. It may have been made all the same, now or by a question whose answer was lost. */
  doubt(): void {
    this.#isUnsure = true;
  }

  /** All that was wanted is settled. */
  get isResting(): boolean {
    return !this.#isAsking && this.list.length === 0;
  }

  async #send(wish: Wish & Pick<Entry, "isOpen">): Promise<JsonObject | undefined> {
    const late = new LateAnswers(this.#host);
    for (let turn = 1; turn <= MOST_TURNS; turn += 1) {
      const request = wish.isOpen() && wish.describe(turn > 1);
      if (!request) return undefined;
      const { answer, since } = await this.#request(request, wish);
      if (answer && since.length === 0) return late.complete(answer);
      late.add(answer, since);
      // Once the server has done it, only the answer can be missing.
      if (!late.isDone) return undefined;
      if (answer && wish.isTimeless?.(answer)) return late.complete({});
      if (answer && turn === MOST_TURNS) {
        this.#around.onOutdated();
        return late.complete(answer);
      }
    }
    return undefined;
  }

  /** Tells as well what the page has shown of the widget until the answer came. */
  async #request(request: HandlerRequest, { isQuiet, explain }: Wish) {
    const { widgetRecord, getDataHandlerData } = this.#host;
    const since: Applied[] = [];
    const endHearing = hearApplied(widgetRecord, (applied) => since.push(applied));
    const answer = await getDataHandlerData(request, { isQuiet, explain });
    endHearing();
    return { answer, since: since.filter((applied) => mayOutdate(applied, answer)) };
  }

  #settle(wish: Wish, answer: JsonObject | undefined): void {
    this.list = this.list.filter((other) => other !== wish);
    try {
      if (answer) wish.take(answer);
      else wish.refuse?.();
    } catch (error) {
      // A fault of the page must not hold up what is wanted next.
      reportError(error);
    }
    if (!answer && wish.rows) this.#around.onUnmarked();
  }
}
