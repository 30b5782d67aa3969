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
 * Rows that the user has checked, unchecked, expanded or collapsed. They are identified by their keys,
 * because answers can replace their lines.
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
  /** The request only loads data, and changes nothing at the server. */
  readonly isReadOnly?: boolean;
  /**
   * Called right before the request is sent. Returns undefined if it is no longer needed. If the page changes
   * the grid before the answer arrives, the answer is outdated, and this is called again with `isRepeated`.
   */
  describe(isRepeated: boolean): HandlerRequest | undefined;
  /**
   * Whether the answer is valid even if the page has changed the grid since the request. By default, it
   * isn't.
   */
  isAlwaysValid?(answer: JsonObject): boolean;
  take(answer: JsonObject): void;
  refuse?(): void;
}

interface Entry extends PendingChange {
  /** Whether the dashboard in which the user made the change is still open. */
  readonly isOpen: () => boolean;
  settle(isGranted: boolean): void;
}

/** The functions of the grid that `PendingChanges` calls. */
interface Around {
  /**
   * Returns a request for visible rows that must be loaded. With `isUrgent`, other requests are waiting, so
   * it leaves out rows that are only outdated.
   */
  findMore(isUrgent: boolean): PendingChange | undefined;
  /** Called when the server has refused to check or expand rows. They must then be shown as before. */
  onUnmarked(): void;
  /** Called when the grid has applied an answer that may be older than its previous data. */
  onOutdated(): void;
  /**
   * Called when the grid at the server may differ from the one on the page, for example after a lost answer.
   */
  onUnsure(): void;
  /** Called when all requests are answered. */
  onRest(): void;
}

/**
 * Whether an answer that the page has applied since the request makes the answer to the request outdated.
 * Changes of other things, such as the title, don't.
 */
function mayOutdate({ answer: shown }: AppliedAnswer, answer: JsonObject | undefined): boolean {
  const { swapGrid, properties } = toObject(shown);
  const told = toObject(answer?.properties);
  return Boolean(swapGrid) || Object.keys(toObject(properties)).some((name) => name in told);
}

/** Some pages change the grid all the time. Without a limit, a request would then be repeated forever. */
const MAX_ATTEMPTS = 4;

/**
 * The changes of a grid that the server has not answered yet. The grid shows them at once, instead of the
 * values in the page's record. They are sent one after the other. If the server refuses a change, the grid
 * shows the previous value again.
 */
export class PendingChanges {
  readonly #host: GridHost;
  readonly #around: Around;
  #isAsking = false;
  /** Whether the server may have made a change whose request has failed. */
  #isUnsure = false;
  /**
   * How many changes the server has made. If this has increased since a request was sent, its answer may be
   * outdated.
   */
  changeCount = 0;
  /** From the first change to the last. */
  list: readonly Entry[] = [];

  constructor(host: GridHost, around: Around) {
    this.#host = host;
    this.#around = around;
    observeFields(this);
  }

  /**
   * Resolves to true if the request was successful. If it failed, the user has seen a message. It also
   * resolves to false if the request was no longer needed.
   */
  add(wish: PendingChange): Promise<boolean> {
    return new Promise((settle) => {
      this.list = [...this.list, { ...wish, isOpen: dashboardOpenCheck(), settle }];
      void this.sendAll();
    });
  }

  /** Returns the last sort order or page that the user has requested, until the server answers. */
  find<Name extends "sort" | "page">(name: Name): PendingChange[Name] | undefined {
    return this.list.findLast((wish) => wish[name] !== undefined)?.[name];
  }

  /** Whether other rows are loading, or the same rows in another order. */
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

  /** Sends all requests one after the other, because each of them depends on the previous ones. */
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
      // After the last change, reload the grid once to see which changes the server has made. If this fails,
      // too, it is repeated after the next change.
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
      // If no attempt was successful, give up. Otherwise, the server has made the change, and only an
      // up-to-date answer is missing.
      if (!late.isDone) return undefined;
      if (answer && wish.isAlwaysValid?.(answer)) return late.complete({});
      if (answer && turn === MAX_ATTEMPTS) {
        this.#around.onOutdated();
        return late.complete(answer);
      }
    }
    return undefined;
  }

  /**
   * Sends a request. `since` contains the answers that the page has applied in the meantime, if they make the
   * answer outdated.
   */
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
