import { isHtmlPage } from "../../shared/core/isHtmlPage.ts";
import { parseJson } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import { untilAborted } from "../../shared/core/withTimeout.ts";
import { buildHttpRequest } from "./buildHttpRequest.ts";
import type { Answer, Connection, RequestFields, RequestOptions } from "./Connection.ts";
import { type Failure, isUnprocessed } from "./Failure.ts";
import { type HttpAnswer, NO_RESPONSE } from "./HttpClient.ts";

/**
 * One request to the server. It is sent as soon as a running check of the session has finished. Failures have
 * one of these reasons:
 *
 * - "replaced": the caller aborted the request.
 * - "network": there was no answer. If the user cancelled, the message is empty, and a request with
 *   `isIrreversible` continues.
 * - "session": the client gave up the session, or the server is unreachable. A request with `isLongRunning`
 *   continues, and returns its answer when the server is reachable again.
 * - "session" with the status 403: the session has expired. A repeatable request is sent again in the new
 *   session. For others, a message asks the user to try again.
 * - "server": the server refused the request, or failed.
 */
export class ServerRequest {
  readonly #connection: Connection;
  readonly #fields: RequestFields;
  readonly #options: RequestOptions;
  readonly #sessionEnded: AbortSignal;
  readonly #lostSignal: AbortSignal;
  /** Aborts when the user cancels. */
  readonly #cancelling = new AbortController();

  constructor(connection: Connection, fields: RequestFields, options: RequestOptions) {
    this.#connection = connection;
    this.#fields = fields;
    this.#options = options;
    this.#sessionEnded = connection.sessionEnded;
    this.#lostSignal = connection.lostSignal;
  }

  /** Never rejects: if the request fails, this returns a `Failure`. */
  async send<Data>(): Promise<Answer<Data>> {
    const { baseUrl, mask, texts } = this.#connection;
    if (baseUrl === "") return this.#readAnswer(NO_RESPONSE);
    const { mask: text = texts.LOADING, onCancel = () => this.#cancelling.abort() } = this.#options;
    const hideMask = text === false ? () => {} : mask.show(text, onCancel);
    const { signal = this.#sessionEnded } = this.#options;
    // When one of these signals aborts, the mask disappears, although the request may continue.
    const waitingEnded = AbortSignal.any([
      signal,
      this.#sessionEnded,
      this.#lostSignal,
      this.#cancelling.signal,
    ]);
    waitingEnded.addEventListener("abort", hideMask, { once: true });
    try {
      const answer = await this.#sendOnce<Data>();
      // The server has not processed the request, because it doesn't know the session.
      const isSessionUnknown = !answer.ok && answer.reason === "session" && answer.status === 403;
      return isSessionUnknown && this.#canRepeat && !waitingEnded.aborted
        ? await this.#sendOnce()
        : answer;
    } finally {
      hideMask();
      // Browsers keep the combined signal `waitingEnded` in memory until one of its sources aborts. So abort
      // this one.
      this.#cancelling.abort();
    }
  }

  async #sendOnce<Data>(): Promise<Answer<Data>> {
    const { isIrreversible, isLongRunning } = this.#options;
    const signal = isIrreversible ? undefined : this.#options.signal;
    const ready = await this.#prepareFieldsUnlessAborted();
    if (!ready.ok) return ready;
    const { restoredSignal, instanceId } = this.#connection;
    const cancelled = isIrreversible ? undefined : this.#cancelling.signal;
    // A long-running request continues until there is a new connection. All others end when the connection is
    // lost.
    const obsoleteSignal = isLongRunning ? restoredSignal : this.#lostSignal;
    const abortSignals = [signal, this.#sessionEnded, cancelled, obsoleteSignal];
    const answer = await this.#sendHttpRequest(ready.data ?? this.#fields, abortSignals);
    // The answer to a long-running request may arrive while the connection seems lost. Return it when the
    // user has reconnected, but not if they leave.
    if (this.#lostSignal.aborted) await Promise.race(abortSignals.map(whenAborted));
    const isSessionLost =
      answer.status === 403 && (await this.#hasLostSession(instanceId, cancelled));
    if (signal?.aborted) return failure("replaced");
    if (this.#sessionEnded.aborted) return failure("session");
    // The user has cancelled, so there is no message for them. The reason is "network", because the server
    // may have received the request anyway.
    if (cancelled?.aborted) return failure("network");
    if (isSessionLost) return failure("session", answer.status);
    const result = this.#readAnswer<Data>(answer);
    if (result.ok) return result;
    // With the reason "session", callers repeat the request later. That only helps if the server has not
    // processed it yet.
    if (obsoleteSignal.aborted && isUnprocessed(result)) return failure("session");
    this.#reportFailure(answer);
    return result;
  }

  /** Returns a failure if the user cancels or the session ends before the request is sent. */
  async #prepareFieldsUnlessAborted(): Promise<Answer<RequestFields>> {
    const { signal: cancelled } = this.#cancelling;
    const ready = await untilAborted(
      [cancelled, this.#sessionEnded, this.#lostSignal],
      this.#prepareFields(),
    );
    if (cancelled.aborted) return failure("network");
    return ready && !this.#sessionEnded.aborted && !this.#lostSignal.aborted
      ? ready
      : failure("session");
  }

  async #prepareFields(): Promise<Answer<RequestFields>> {
    const { skipsSessionCheck, prepareFields, undo } = this.#options;
    if (!skipsSessionCheck) await this.#connection.waitForSessionCheck();
    // Wait until the previous change has been reverted. Otherwise, its undo could overwrite this change.
    if (undo) await this.#connection.undoFinished;
    return prepareFields ? prepareFields(this.#fields) : { ok: true, data: this.#fields };
  }

  async #sendHttpRequest(
    fields: RequestFields,
    signals: readonly (AbortSignal | undefined)[],
  ): Promise<HttpAnswer> {
    const connection = this.#connection;
    const request = { ...buildHttpRequest(connection, fields, this.#options), signals };
    const answer = await connection.http.send(request);
    const isEnded = signals.some((each) => each?.aborted);
    if (!isEnded && !this.#options.sendInQuery) connection.onExchange({ request, answer });
    return answer;
  }

  /**
   * Returns false if the server still knows the session. Doesn't wait for the server if the user cancels or
   * the connection is lost.
   */
  async #hasLostSession(instanceId: string, cancelled: AbortSignal | undefined): Promise<boolean> {
    const { skipsSessionCheck, mask } = this.#options;
    if (skipsSessionCheck) return true;
    const connection = this.#connection;
    const shouldNotifyUser = mask !== false && !this.#canRepeat;
    const sessionCheck = connection.hasLostSession({ instanceId, shouldNotifyUser });
    if ((await untilAborted([cancelled, connection.lostSignal], sessionCheck)) === false)
      return false;
    // Wait for the message that asks the user to try again. If they did so before it appeared, it would seem
    // to be about their second attempt.
    if (shouldNotifyUser)
      await untilAborted(
        [cancelled, this.#sessionEnded, this.#lostSignal],
        connection.waitForSessionCheck(),
      );
    return true;
  }

  get #canRepeat(): boolean {
    const { skipsSessionCheck, isRepeatable, prepareFields } = this.#options;
    return !skipsSessionCheck && (isRepeatable === true || prepareFields !== undefined);
  }

  #readAnswer<Data>({ isOk, status, text }: HttpAnswer): Answer<Data> {
    const connection = this.#connection;
    if (status === 0) return failure("network", 0, connection.texts.SERVER_UNABLE_TO_RESPOND);
    const data = text === "" ? null : parseJson(text);
    const isUnexpectedFormat =
      data === undefined && (!this.#options.acceptsPlainText || isHtmlPage(text));
    // A proxy or a sign-in page has answered, not the dashboard server.
    if (isOk && isUnexpectedFormat) return connection.createInvalidResponseFailure();
    if (isOk) return { ok: true, data: (data ?? null) as Data | null };
    const errorData = text === "" ? {} : (data ?? null);
    return {
      ...failure("server", status, connection.findErrorMessage(errorData)),
      data: errorData,
    };
  }

  #reportFailure({ status, text }: HttpAnswer): void {
    if (status === 0 || isHtmlPage(text)) this.#connection.onNoResponse();
    // Logged as an error, because many data sets allow only errors in the log.
    if (!this.#options.isRetry) log.error(`No good answer to ${this.#logLabel}: status ${status}`);
  }

  /**
   * Identifies the request in the log. Contains only the start of the path, because the rest may contain the
   * name of a user.
   */
  get #logLabel(): string {
    const { resource, action, infoType } = this.#fields;
    const { apiPath } = this.#options;
    return apiPath?.split("/", 2).join("/") ?? `${resource}/${action ?? infoType ?? ""}`;
  }
}

function whenAborted(signal: AbortSignal | undefined): Promise<void> {
  if (signal?.aborted) return Promise.resolve();
  return new Promise((resolve) =>
    signal?.addEventListener("abort", () => resolve(), { once: true }),
  );
}

function failure(reason: Failure["reason"], status = 0, message = ""): Failure {
  return { ok: false, reason, status, message, data: null };
}
