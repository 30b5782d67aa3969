import { isHtmlPage } from "../../shared/core/isHtmlPage.ts";
import { parseJson } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import { untilAborted } from "../../shared/core/withTimeout.ts";
import { buildHttpRequest } from "./buildHttpRequest.ts";
import type { Answer, Connection, RequestFields, RequestOptions } from "./Connection.ts";
import { type Failure, isUnprocessed } from "./Failure.ts";
import { type HttpAnswer, NO_RESPONSE } from "./HttpClient.ts";

/**
 * One request to the server, sent when the session has been checked. It returns the answer, or a failure with
 * one of these reasons:
 *
 * - "replaced": the caller aborted it.
 * - "network": no answer came. If the user cancelled, the message is empty, and an `isFinal` request
 *   continues.
 * - "session": the session was given up, or the server is unreachable. An `isLasting` request continues, and
 *   returns its answer when the server is back.
 * - "session" with the status 403: the server no longer knows the session. A repeatable request is sent again
 *   in the next session. For others, the user is told to try again.
 * - "server": the server refused or failed.
 *
 * Only requests that were already sent can continue.
 */
export class ServerRequest {
  readonly #connection: Connection;
  readonly #fields: RequestFields;
  readonly #options: RequestOptions;
  readonly #sessionEnded: AbortSignal;
  readonly #lost: AbortSignal;
  /** Aborts when the user cancels. */
  readonly #cancelling = new AbortController();

  constructor(connection: Connection, fields: RequestFields, options: RequestOptions) {
    this.#connection = connection;
    this.#fields = fields;
    this.#options = options;
    this.#sessionEnded = connection.sessionEnded;
    this.#lost = connection.lost;
  }

  /** Never rejects. */
  async send<Data>(): Promise<Answer<Data>> {
    const { baseUrl, mask, texts } = this.#connection;
    if (baseUrl === "") return this.#readAnswer(NO_RESPONSE);
    const { mask: text = texts.LOADING, onCancel = () => this.#cancelling.abort() } = this.#options;
    const release = text === false ? () => {} : mask.show(text, onCancel);
    const { signal = this.#sessionEnded } = this.#options;
    // After any of these, the user no longer waits, although the request may continue.
    const over = AbortSignal.any([signal, this.#sessionEnded, this.#lost, this.#cancelling.signal]);
    over.addEventListener("abort", release, { once: true });
    try {
      const answer = await this.#attempt<Data>();
      // The server did nothing, because it doesn't know the session.
      const isUndone = !answer.ok && answer.reason === "session" && answer.status === 403;
      return isUndone && this.#canRepeat && !over.aborted ? await this.#attempt() : answer;
    } finally {
      release();
      // Releases `over`: browsers keep a combined signal as long as its sources, here the session's.
      this.#cancelling.abort();
    }
  }

  async #attempt<Data>(): Promise<Answer<Data>> {
    const { isFinal, isLongRunning, signal } = this.#options;
    const ready = await this.#whenReady();
    if (!ready.ok) return ready;
    const { restored, instanceId } = this.#connection;
    const cancelled = isFinal ? undefined : this.#cancelling.signal;
    // A request on a lost connection is pointless as soon as there is a new one.
    const late = isLongRunning ? restored : this.#lost;
    const ends = [signal, this.#sessionEnded, cancelled, late];
    const answer = await this.#sendHttpRequest(ready.data ?? this.#fields, ends);
    // Hold the answer back while the connection is lost: the user may leave instead of reconnecting.
    if (this.#lost.aborted) await Promise.race(ends.map(whenAborted));
    const isLost = answer.status === 403 && (await this.#hasLostSession(instanceId, cancelled));
    if (signal?.aborted) return failure("replaced");
    if (this.#sessionEnded.aborted) return failure("session");
    // The server may have received the request all the same. There is no message, because the user cancelled.
    if (cancelled?.aborted) return failure("network");
    if (isLost) return failure("session", answer.status);
    const read = this.#readAnswer<Data>(answer);
    if (read.ok) return read;
    // Only a request that the server has not tried may be repeated. What it tried and failed is reported:
    // repeating that would only keep it busy.
    if (late.aborted && isUnprocessed(read)) return failure("session");
    this.#reportFailure(answer);
    return read;
  }

  /** If the user cancels or the session ends while the request waits, it is not sent. */
  async #whenReady(): Promise<Answer<RequestFields>> {
    const { signal: cancelled } = this.#cancelling;
    const ready = await untilAborted([cancelled, this.#sessionEnded, this.#lost], this.#prepare());
    if (cancelled.aborted) return failure("network");
    return ready && !this.#sessionEnded.aborted && !this.#lost.aborted ? ready : failure("session");
  }

  async #prepare(): Promise<Answer<RequestFields>> {
    const { disallowReconnect, prepare, undo } = this.#options;
    if (!disallowReconnect) await this.#connection.waitForSessionCheck();
    // Otherwise, the undo of the previous change could overwrite this one.
    if (undo) await this.#connection.undoFinished;
    return prepare ? prepare(this.#fields) : { ok: true, data: this.#fields };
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
   * True unless the server still knows the session. The check ends early if the user cancels or the
   * connection is lost.
   */
  async #hasLostSession(instanceId: string, cancelled: AbortSignal | undefined): Promise<boolean> {
    const { disallowReconnect, mask } = this.#options;
    if (disallowReconnect) return true;
    const connection = this.#connection;
    const owesNotice = mask !== false && !this.#canRepeat;
    const told = connection.hasLostSession({ instanceId, owesNotice });
    if ((await untilAborted([cancelled, connection.lost], told)) === false) return false;
    // Wait for the notice. If the user tried again before it appeared, it would seem to be about the second
    // attempt.
    if (owesNotice)
      await untilAborted(
        [cancelled, this.#sessionEnded, this.#lost],
        connection.waitForSessionCheck(),
      );
    return true;
  }

  get #canRepeat(): boolean {
    const { disallowReconnect, isRepeatable, prepare } = this.#options;
    return !disallowReconnect && (isRepeatable === true || prepare !== undefined);
  }

  #readAnswer<Data>({ isOk, status, text }: HttpAnswer): Answer<Data> {
    const connection = this.#connection;
    if (status === 0) return failure("network", 0, connection.texts.SERVER_UNABLE_TO_RESPOND);
    const data = text === "" ? null : parseJson(text);
    const isStrange = data === undefined && (!this.#options.acceptsPlainText || isHtmlPage(text));
    // A proxy or a sign-in page has answered, not the dashboard server.
    if (isOk && isStrange) return connection.invalidResponseFailure();
    if (isOk) return { ok: true, data: (data ?? null) as Data | null };
    const sent = text === "" ? {} : (data ?? null);
    return { ...failure("server", status, connection.describeError(sent)), data: sent };
  }

  #reportFailure({ status, text }: HttpAnswer): void {
    if (status === 0 || isHtmlPage(text)) this.#connection.onNoResponse();
    // Logged as an error, because the log of many data sets keeps nothing else, and support needs this.
    if (!this.#options.isRetry) log.error(`No good answer to ${this.#logLabel}: status ${status}`);
  }

  /** Only the start of the path, because the rest may contain a person's name. */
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
