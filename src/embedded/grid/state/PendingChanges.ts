import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { dashboardOpenCheck } from "../../host/page.ts";
import { type AppliedAnswer, onAnswerApplied } from "../../host/widgets.ts";
import type { HandlerRequest, RequestOptions } from "../../widget/WidgetRequestQueue.ts";
import type { GridHost } from "../GridHost.ts";
import type { HiddenSums, SumFlag } from "./GridStateValue.ts";
import { LateAnswers } from "./LateAnswers.ts";
import type { Sort } from "./sort.ts";

/**
 * Whether the user has checked or expanded some rows. The rows are identified by their keys, because answers
 * can replace their lines.
 */
interface RowMarks {
  readonly keys: ReadonlySet<string>;
  readonly checked?: boolean;
  readonly expanded?: boolean;
}

/** A request about a grid: a change by the user, or data that the grid needs. */
export interface PendingChange extends RequestOptions {
  readonly sort?: Sort;
  readonly page?: number;
  /** Whether the request changes the order of rows or columns in a way that `sort` can't describe. */
  readonly isOrder?: boolean;
  readonly rows?: RowMarks;
  readonly hidden?: HiddenSums;
  /** Whether the request only loads data, and changes nothing at the server. */
  readonly isReadOnly?: boolean;
  /**
   * Returns the request right before it is sent, or undefined if it is no longer needed. If the page changes
   * the grid before the answer arrives, the answer is outdated. This is then called again with `isRepeated`.
   */
  describe(isRepeated: boolean): HandlerRequest | undefined;
  /**
   * Whether an answer is still valid if the page has changed the grid since the request. By default, it
   * isn't.
   */
  isAlwaysValid?(answer: JsonObject): boolean;
  take(answer: JsonObject): void;
  refuse?(): void;
}

interface Entry extends PendingChange {
  /** Whether the dashboard in which the request was made is still open. */
  readonly isOpen: () => boolean;
  settle(isGranted: boolean): void;
}

/** The functions of the grid that `Wishes` calls. */
interface Around {
  /**
   * Returns a request for visible rows that are missing. Called when no change is waiting. With `isUrgent`,
   * other data is waiting to be loaded, so outdated rows don't count as missing.
   */
  findMore(isUrgent: boolean): PendingChange | undefined;
  /** Called when a change of rows has failed, and the rows look as before again. */
  onUnmarked(): void;
  /** Called when the grid shows an answer that may be older than what the page has shown before. */
  onOutdated(): void;
  /** Called when the grid at the server may differ from the one on the page. */
  onUnsure(): void;
  /** Called when all requests are answered. */
  onRest(): void;
}

/**
 * Whether the answer to a request may be outdated, because the page has shown something else since. A new
 * title or hidden totals don't matter.
 */
function mayOutdate({ answer: shown }: AppliedAnswer, answer: JsonObject | undefined): boolean {
  const { swapGrid, properties } = toObject(shown);
  const told = toObject(answer?.properties);
  return Boolean(swapGrid) || Object.keys(toObject(properties)).some((name) => name in told);
}

/**
 * The maximum number of attempts. Some pages show new figures all the time, so a request could otherwise be
 * repeated forever.
 */
const MAX_ATTEMPTS = 4;

/**
 * The changes of a grid that the server has not answered yet. They are shown at once, and take precedence
 * over the page's record. They are sent one after the other. If the server refuses a change, it is no longer
 * shown.
 */
export class PendingChanges {
  readonly #host: GridHost;
  readonly #around: Around;
  #isAsking = false;
  /** Whether the server may have made a change that has failed here. */
  #isUnsure = false;
  /** How many changes the server has made. Answers to requests from before the last one may be outdated. */
  changeCount = 0;
  /** In the order in which they were added. */
  list: readonly Entry[] = [];

  constructor(host: GridHost, around: Around) {
    this.#host = host;
    this.#around = around;
    observeFields(this);
  }

  /**
   * Resolves to true if the request was successful. Otherwise, the user has been told, or the request is no
   * longer needed.
   */
  add(wish: PendingChange): Promise<boolean> {
    return new Promise((settle) => {
      this.list = [...this.list, { ...wish, isOpen: dashboardOpenCheck(), settle }];
      void this.sendAll();
    });
  }

  /** Returns the latest sort order or page that is not answered yet. */
  find<Name extends "sort" | "page">(name: Name): PendingChange[Name] | undefined {
    return this.list.findLast((wish) => wish[name] !== undefined)?.[name];
  }

  /** Whether other rows are loading, or the same ones in another order. */
  get areRowsLoading(): boolean {
    return this.list.some(({ sort, page, isOrder }) => sort || page !== undefined || isOrder);
  }

  isHidden(flag: SumFlag): boolean | undefined {
    return this.list.findLast(({ hidden }) => hidden?.[flag] !== undefined)?.hidden?.[flag];
  }

  findMark(key: string, name: "checked" | "expanded"): boolean | undefined {
    return this.list.findLast(({ rows }) => rows?.[name] !== undefined && rows.keys.has(key))
      ?.rows?.[name];
  }

  /** Sends all requests one after the other, because each depends on those before it. */
  async sendAll(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    const isOpen = dashboardOpenCheck();
    for (;;) {
      const [next] = this.list;
      const more = this.#findMore(next);
      const first = more ? undefined : next;
      const wish = more ?? first;
      if (!wish) break;
      const answer = await this.#send({ isOpen, ...wish });
      if (first && answer && !first.isReadOnly) this.changeCount += 1;
      this.#settle(wish, answer);
      first?.settle(answer !== undefined);
      // When no more changes are waiting, load the grid once to see which changes the server has made. If
      // this fails, too, it is repeated after the next change.
      const isLast = this.list.every(({ isReadOnly }) => isReadOnly);
      if (this.#isUnsure && isLast && first?.isOpen() && !first.isReadOnly) {
        this.#isUnsure = false;
        this.#around.onUnsure();
      }
    }
    this.#isAsking = false;
    this.#around.onRest();
  }

  #findMore(next: PendingChange | undefined): PendingChange | undefined {
    if (next && !next.isReadOnly) return undefined;
    return this.#around.findMore(next !== undefined);
  }

  /**
   * Call when a change has failed. The server may have made it nevertheless, for example if only the answer
   * was lost.
   */
  markUnsure(): void {
    this.#isUnsure = true;
  }

  /** Whether all requests are answered. */
  get isIdle(): boolean {
    return !this.#isAsking && this.list.length === 0;
  }

  async #send(wish: PendingChange & Pick<Entry, "isOpen">): Promise<JsonObject | undefined> {
    const late = new LateAnswers(this.#host);
    for (let turn = 1; turn <= MAX_ATTEMPTS; turn += 1) {
      const request = wish.isOpen() && wish.describe(turn > 1);
      if (!request) return undefined;
      const { answer, since } = await this.#request(request, wish);
      if (answer && since.length === 0) return late.complete(answer);
      late.add(answer, since);
      // Give up if no attempt was successful. Otherwise, the server has done the work, and only an up-to-date
      // answer is missing.
      if (!late.isDone) return undefined;
      if (answer && wish.isAlwaysValid?.(answer)) return late.complete({});
      if (answer && turn === MAX_ATTEMPTS) {
        this.#around.onOutdated();
        return late.complete(answer);
      }
    }
    return undefined;
  }

  /** Also returns what the page has shown since the request was sent, if this makes the answer outdated. */
  async #request(request: HandlerRequest, { isQuiet, explain }: PendingChange) {
    const { widgetRecord, getDataHandlerData } = this.#host;
    const since: AppliedAnswer[] = [];
    const endHearing = onAnswerApplied(widgetRecord, (applied) => since.push(applied));
    const answer = await getDataHandlerData(request, { isQuiet, explain });
    endHearing();
    return { answer, since: since.filter((applied) => mayOutdate(applied, answer)) };
  }

  #settle(wish: PendingChange, answer: JsonObject | undefined): void {
    this.list = this.list.filter((other) => other !== wish);
    try {
      if (answer) wish.take(answer);
      else wish.refuse?.();
    } catch (error) {
      // An error in the page's code must not block the next requests.
      reportError(error);
    }
    if (!answer && wish.rows) this.#around.onUnmarked();
  }
}
