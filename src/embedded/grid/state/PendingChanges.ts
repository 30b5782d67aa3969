import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { makeDashboardOpenCheck } from "../../host/page.ts";
import { type AppliedAnswer, onAnswerApplied } from "../../host/widgets.ts";
import type { HandlerRequest, RequestOptions } from "../../widget/WidgetRequestQueue.ts";
import type { GridHost } from "../GridHost.ts";
import type { HiddenTotals, TotalsFlag } from "./GridStateValue.ts";
import { OutdatedAnswers } from "./OutdatedAnswers.ts";
import type { Sort } from "./sort.ts";

/**
 * Rows that the user has checked, unchecked, expanded or collapsed. They are identified by their keys,
 * because answers can replace their lines.
 */
interface RowChange {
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
  readonly rowChange?: RowChange;
  readonly hiddenTotals?: HiddenTotals;
  /** The request only loads data, and changes nothing at the server. */
  readonly isReadOnly?: boolean;
  /**
   * Called right before the request is sent. Returns undefined if it is no longer needed. If the page changes
   * the grid before the answer arrives, the answer is outdated, and this is called again with `isRepeated`.
   */
  buildRequest(isRepeated: boolean): HandlerRequest | undefined;
  /**
   * Whether the answer is valid even if the page has changed the grid since the request. By default, it
   * isn't.
   */
  isNeverOutdated?(answer: JsonObject): boolean;
  applyAnswer(answer: JsonObject): void;
  handleFailure?(): void;
}

interface QueuedChange extends PendingChange {
  /** Whether the dashboard in which the user made the change is still open. */
  readonly isOpen: () => boolean;
  resolve(isGranted: boolean): void;
}

/** The functions of the grid that `PendingChanges` calls. */
interface GridCallbacks {
  /**
   * Returns a request for visible rows that must be loaded. With `isUrgent`, other requests are waiting, so
   * it leaves out rows that are only outdated.
   */
  createLoadRequest(isUrgent: boolean): PendingChange | undefined;
  /** Called when the server has refused to check or expand rows. They must then be shown as before. */
  onRowChangeFailed(): void;
  /** Called when the grid has applied an answer that may be older than its previous data. */
  onOutdatedAnswer(): void;
  /**
   * Called when the grid at the server may differ from the one on the page, for example after a lost answer.
   */
  onOutOfSync(): void;
  /** Called when all requests are answered. */
  onIdle(): void;
}

/**
 * Whether an answer that the page has applied since the request makes the answer to the request outdated.
 * Changes of other things, such as the title, don't.
 */
function makesOutdated(
  { answer: shownAnswer }: AppliedAnswer,
  answer: JsonObject | undefined,
): boolean {
  const { swapGrid, properties } = toObject(shownAnswer);
  const answerProperties = toObject(answer?.properties);
  return (
    Boolean(swapGrid) || Object.keys(toObject(properties)).some((name) => name in answerProperties)
  );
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
  readonly #callbacks: GridCallbacks;
  #isSending = false;
  /** Whether the server may have made a change whose request has failed. */
  #isOutOfSync = false;
  /**
   * How many changes the server has made. If this has increased since a request was sent, its answer may be
   * outdated.
   */
  changeCount = 0;
  /** From the first change to the last. */
  list: readonly QueuedChange[] = [];

  constructor(host: GridHost, around: GridCallbacks) {
    this.#host = host;
    this.#callbacks = around;
    observeFields(this);
  }

  /**
   * Resolves to true if the request was successful. If it failed, the user has seen a message. It also
   * resolves to false if the request was no longer needed.
   */
  add(change: PendingChange): Promise<boolean> {
    return new Promise((resolve) => {
      this.list = [...this.list, { ...change, isOpen: makeDashboardOpenCheck(), resolve }];
      void this.sendAll();
    });
  }

  /** Returns the last sort order or page that the user has requested, until the server answers. */
  findLatest<Name extends "sort" | "page">(name: Name): PendingChange[Name] | undefined {
    return this.list.findLast((change) => change[name] !== undefined)?.[name];
  }

  /** Whether other rows are loading, or the same rows in another order. */
  get areRowsLoading(): boolean {
    return this.list.some(({ sort, page, isOrder }) => sort || page !== undefined || isOrder);
  }

  areTotalsHidden(flag: TotalsFlag): boolean | undefined {
    return this.list.findLast(({ hiddenTotals }) => hiddenTotals?.[flag] !== undefined)
      ?.hiddenTotals?.[flag];
  }

  findRowState(key: string, name: "checked" | "expanded"): boolean | undefined {
    return this.list.findLast(
      ({ rowChange }) => rowChange?.[name] !== undefined && rowChange.keys.has(key),
    )?.rowChange?.[name];
  }

  /** Sends all requests one after the other, because each of them depends on the previous ones. */
  async sendAll(): Promise<void> {
    if (this.#isSending) return;
    this.#isSending = true;
    const isOpen = makeDashboardOpenCheck();
    for (;;) {
      const [nextChange] = this.list;
      const loadRequest = this.#createLoadRequest(nextChange);
      const change = loadRequest ? undefined : nextChange;
      const current = loadRequest ?? change;
      if (!current) break;
      const answer = await this.#send({ isOpen, ...current });
      if (change && answer && !change.isReadOnly) this.changeCount += 1;
      this.#finish(current, answer);
      change?.resolve(answer !== undefined);
      // After the last change, reload the grid once to see which changes the server has made. If this fails,
      // too, it is repeated after the next change.
      const isLast = this.list.every(({ isReadOnly }) => isReadOnly);
      if (this.#isOutOfSync && isLast && change?.isOpen() && !change.isReadOnly) {
        this.#isOutOfSync = false;
        this.#callbacks.onOutOfSync();
      }
    }
    this.#isSending = false;
    this.#callbacks.onIdle();
  }

  #createLoadRequest(next: PendingChange | undefined): PendingChange | undefined {
    if (next && !next.isReadOnly) return undefined;
    return this.#callbacks.createLoadRequest(next !== undefined);
  }

  /**
   * Call when a change has failed. The server may have made it nevertheless, for example if only the answer
   * was lost.
   */
  markOutOfSync(): void {
    this.#isOutOfSync = true;
  }

  get isIdle(): boolean {
    return !this.#isSending && this.list.length === 0;
  }

  async #send(
    change: PendingChange & Pick<QueuedChange, "isOpen">,
  ): Promise<JsonObject | undefined> {
    const outdatedAnswers = new OutdatedAnswers(this.#host);
    for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt += 1) {
      const request = change.isOpen() && change.buildRequest(attempt > 1);
      if (!request) return undefined;
      const { answer, since } = await this.#request(request, change);
      if (answer && since.length === 0) return outdatedAnswers.completeAnswer(answer);
      outdatedAnswers.add(answer, since);
      // If no attempt was successful, give up. Otherwise, the server has made the change, and only an
      // up-to-date answer is missing.
      if (!outdatedAnswers.isDone) return undefined;
      if (answer && change.isNeverOutdated?.(answer)) return outdatedAnswers.completeAnswer({});
      if (answer && attempt === MAX_ATTEMPTS) {
        this.#callbacks.onOutdatedAnswer();
        return outdatedAnswers.completeAnswer(answer);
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
    const stopListening = onAnswerApplied(widgetRecord, (applied) => since.push(applied));
    const answer = await getDataHandlerData(request, { isQuiet, explain });
    stopListening();
    return { answer, since: since.filter((applied) => makesOutdated(applied, answer)) };
  }

  #finish(change: PendingChange, answer: JsonObject | undefined): void {
    this.list = this.list.filter((other) => other !== change);
    try {
      if (answer) change.applyAnswer(answer);
      else change.handleFailure?.();
    } catch (error) {
      // An error in the page's code must not block the next requests.
      reportError(error);
    }
    if (!answer && change.rowChange) this.#callbacks.onRowChangeFailed();
  }
}
