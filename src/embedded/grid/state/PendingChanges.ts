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
  /**
   * Whether the request changes the order of rows or columns. Only needed if `sort` can't describe the new
   * order.
   */
  readonly isOrder?: boolean;
  readonly rowChange?: RowChange;
  readonly hiddenTotals?: HiddenTotals;
  /** Whether the request only loads data, and changes nothing at the server. */
  readonly isReadOnly?: boolean;
  /**
   * Called right before the request is sent. Returns undefined if the request is no longer needed. If the
   * host page changes the grid before the answer arrives, the answer is outdated. Then this is called again,
   * with `isRepeated`.
   */
  buildRequest(isRepeated: boolean): HandlerRequest | undefined;
  /**
   * Returns the fields of an answer that are valid even if the host page has changed the grid since the
   * request. Returns undefined, which is the default, if the request must be repeated.
   */
  readValidFields?(answer: JsonObject): JsonObject | undefined;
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
   * Returns a request that loads visible rows, if any are missing or outdated. If other requests are waiting
   * (`isUrgent`), outdated rows don't count.
   */
  createLoadRequest(isUrgent: boolean): PendingChange | undefined;
  /** Called when the server has refused to check or expand rows. The grid must then show them as before. */
  onRowChangeFailed(): void;
  /** Called when the grid has applied an answer that may be older than its previous data. */
  onOutdatedAnswer(): void;
  /**
   * Called when the server may have made a change that the grid doesn't show, for example because its answer
   * was lost.
   */
  onOutOfSync(): void;
  /** Called when all requests are answered. */
  onIdle(): void;
}

/**
 * Whether the host page has applied an answer that makes the answer to a running request outdated. This is
 * the case if the applied answer contains data of the grid, or the same settings as the other answer.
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

/**
 * How often a request is sent if its answers are outdated. Some host pages change the grid all the time, so
 * there must be a limit.
 */
const MAX_ATTEMPTS = 4;

/**
 * The changes of a grid that the server has not answered yet. They are sent one after the other. The grid
 * already shows them, instead of the values in the host page's record. If the server refuses a change, the
 * grid shows the previous value again.
 */
export class PendingChanges {
  readonly #host: GridHost;
  readonly #callbacks: GridCallbacks;
  #isSending = false;
  /** Whether a request has failed, although the server may have made the change. */
  #isOutOfSync = false;
  /**
   * How many changes of the grid the server has made. If this number has increased since a request was sent,
   * the answer to the request may be outdated.
   */
  changeCount = 0;
  /** From the oldest change to the newest. */
  list: readonly QueuedChange[] = [];

  constructor(host: GridHost, around: GridCallbacks) {
    this.#host = host;
    this.#callbacks = around;
    observeFields(this);
  }

  /**
   * Sends a request after the earlier ones. Resolves to true if the server has accepted it, and to false if
   * it has failed or was no longer needed. After a failure, the user has already seen a message.
   */
  add(change: PendingChange): Promise<boolean> {
    return new Promise((resolve) => {
      this.list = [...this.list, { ...change, isOpen: makeDashboardOpenCheck(), resolve }];
      void this.sendAll();
    });
  }

  /**
   * Returns the sort order or page that the user has last requested. Undefined if the server has answered the
   * request.
   */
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

  findPendingRowState(key: string, name: "checked" | "expanded"): boolean | undefined {
    return this.list.findLast(
      ({ rowChange }) => rowChange?.[name] !== undefined && rowChange.keys.has(key),
    )?.rowChange?.[name];
  }

  /** Sends the requests one after the other, because each one may depend on those before it. */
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
      const answer = await this.#sendChange({ isOpen, ...current });
      if (change && answer && !change.isReadOnly) this.changeCount += 1;
      this.#finishChange(current, answer);
      change?.resolve(answer !== undefined);
      // When no more changes are waiting, reload the grid once to see which ones the server has made. If this
      // fails, too, it is repeated after the next change.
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
   * Call when a change has failed, but the server may have made it, for example because only the answer was
   * lost. The grid is then loaded again.
   */
  markOutOfSync(): void {
    this.#isOutOfSync = true;
  }

  get isIdle(): boolean {
    return !this.#isSending && this.list.length === 0;
  }

  async #sendChange(
    change: PendingChange & Pick<QueuedChange, "isOpen">,
  ): Promise<JsonObject | undefined> {
    const outdatedAnswers = new OutdatedAnswers(this.#host);
    for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt += 1) {
      const request = change.isOpen() && change.buildRequest(attempt > 1);
      if (!request) return undefined;
      const { answer, since } = await this.#sendRequest(request, change);
      if (answer && since.length === 0) return outdatedAnswers.addCollectedFields(answer);
      outdatedAnswers.add(answer, since);
      // If no attempt was successful, the change has failed. Otherwise, the server has made it, and only an
      // up-to-date answer is missing.
      if (!outdatedAnswers.isDone) return undefined;
      const validFields = answer && change.readValidFields?.(answer);
      if (validFields) return outdatedAnswers.addCollectedFields(validFields);
      if (answer && attempt === MAX_ATTEMPTS) {
        this.#callbacks.onOutdatedAnswer();
        return outdatedAnswers.addCollectedFields(answer);
      }
    }
    return undefined;
  }

  /**
   * Sends a request. `since` contains the answers that the host page has applied in the meantime, but only
   * those that make the answer outdated.
   */
  async #sendRequest(request: HandlerRequest, change: PendingChange) {
    const { isQuiet, explain, acceptsAnyAnswer } = change;
    const { widgetRecord, sendRequest } = this.#host;
    const since: AppliedAnswer[] = [];
    const stopListening = onAnswerApplied(widgetRecord, (applied) => since.push(applied));
    const answer = await sendRequest(request, { isQuiet, explain, acceptsAnyAnswer });
    stopListening();
    return { answer, since: since.filter((applied) => makesOutdated(applied, answer)) };
  }

  #finishChange(change: PendingChange, answer: JsonObject | undefined): void {
    this.list = this.list.filter((other) => other !== change);
    try {
      if (answer) change.applyAnswer(answer);
      else change.handleFailure?.();
    } catch (error) {
      // An error in the code of the host page must not block the next requests.
      reportError(error);
    }
    if (!answer && change.rowChange) this.#callbacks.onRowChangeFailed();
  }
}
