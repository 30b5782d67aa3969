import { before } from "../../shared/core/inTime.ts";
import { isPage } from "../../shared/core/isPage.ts";
import { parseJson } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import type { Answer, Connection, RequestFields, RequestOptions } from "./Connection.ts";
import { type Failure, isUntried } from "./Failure.ts";
import { type HttpAnswer, SILENCE } from "./HttpClient.ts";
import { writeRequest } from "./writeRequest.ts";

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
export class Question {
  readonly #connection: Connection;
  readonly #fields: RequestFields;
  readonly #options: RequestOptions;
  readonly #left: AbortSignal;
  readonly #lost: AbortSignal;
  /** Aborts when the user cancels. */
  readonly #cancelling = new AbortController();

  constructor(connection: Connection, fields: RequestFields, options: RequestOptions) {
    this.#connection = connection;
    this.#fields = fields;
    this.#options = options;
    this.#left = connection.left;
    this.#lost = connection.lost;
  }

  /** Never rejects. */
  async ask<Data>(): Promise<Answer<Data>> {
    const { baseUrl, mask, texts } = this.#connection;
    if (baseUrl === "") return this.#read(SILENCE);
    const { mask: text = texts.LOADING, onCancel = () => this.#cancelling.abort() } = this.#options;
    const release = text === false ? () => {} : mask.show(text, onCancel);
    const { signal = this.#left } = this.#options;
    // After any of these, the user no longer waits, although the request may continue.
    const over = AbortSignal.any([signal, this.#left, this.#lost, this.#cancelling.signal]);
    over.addEventListener("abort", release, { once: true });
    try {
      const answer = await this.#askOnce<Data>();
      // The server did nothing, because it doesn't know the session.
      const isUndone = !answer.ok && answer.reason === "session" && answer.status === 403;
      return isUndone && this.#isAskedAgain && !over.aborted ? await this.#askOnce() : answer;
    } finally {
      release();
      // Releases `over`: browsers keep a combined signal as long as its sources, here the session's.
      this.#cancelling.abort();
    }
  }

  async #askOnce<Data>(): Promise<Answer<Data>> {
    const { isFinal, isLasting, signal } = this.#options;
    const ready = await this.#whenReady();
    if (!ready.ok) return ready;
    const { back, instanceId } = this.#connection;
    const cancelled = isFinal ? undefined : this.#cancelling.signal;
    // A request on a lost connection is pointless as soon as there is a new one.
    const late = isLasting ? back : this.#lost;
    const ends = [signal, this.#left, cancelled, late];
    const answer = await this.#send(ready.data ?? this.#fields, ends);
    // Hold the answer back while the connection is lost: the user may leave instead of reconnecting.
    if (this.#lost.aborted) await Promise.race(ends.map(ended));
    const isLost = answer.status === 403 && (await this.#hasLostSession(instanceId, cancelled));
    if (signal?.aborted) return failure("replaced");
    if (this.#left.aborted) return failure("session");
    // The server may have received the request all the same. There is no message, because the user cancelled.
    if (cancelled?.aborted) return failure("network");
    if (isLost) return failure("session", answer.status);
    const read = this.#read<Data>(answer);
    if (read.ok) return read;
    // Only a request that the server has not tried may be repeated. What it tried and failed is reported:
    // repeating that would only keep it busy.
    if (late.aborted && isUntried(read)) return failure("session");
    this.#noteFailure(answer);
    return read;
  }

  /** If the user cancels or the session ends while the request waits, it is not sent. */
  async #whenReady(): Promise<Answer<RequestFields>> {
    const { signal: cancelled } = this.#cancelling;
    const ready = await before([cancelled, this.#left, this.#lost], this.#prepare());
    if (cancelled.aborted) return failure("network");
    return ready && !this.#left.aborted && !this.#lost.aborted ? ready : failure("session");
  }

  async #prepare(): Promise<Answer<RequestFields>> {
    const { disallowReconnect, prepare, undo } = this.#options;
    if (!disallowReconnect) await this.#connection.sessionCheck();
    // Otherwise, the undo of the previous change could overwrite this one.
    if (undo) await this.#connection.undone;
    return prepare ? prepare(this.#fields) : { ok: true, data: this.#fields };
  }

  async #send(
    fields: RequestFields,
    signals: readonly (AbortSignal | undefined)[],
  ): Promise<HttpAnswer> {
    const connection = this.#connection;
    const request = { ...writeRequest(connection, fields, this.#options), signals };
    const answer = await connection.http.send(request);
    const isEnded = signals.some((each) => each?.aborted);
    if (!isEnded && !this.#options.inAddress) connection.onExchange({ request, answer });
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
    const owesNotice = mask !== false && !this.#isAskedAgain;
    const told = connection.hasLostSession({ instanceId, owesNotice });
    if ((await before([cancelled, connection.lost], told)) === false) return false;
    // Wait for the notice. If the user tried again before it appeared, it would seem to be about the second
    // attempt.
    if (owesNotice) await before([cancelled, this.#left, this.#lost], connection.sessionCheck());
    return true;
  }

  get #isAskedAgain(): boolean {
    const { disallowReconnect, isRepeatable, prepare } = this.#options;
    return !disallowReconnect && (isRepeatable === true || prepare !== undefined);
  }

  #read<Data>({ isOk, status, text }: HttpAnswer): Answer<Data> {
    const connection = this.#connection;
    if (status === 0) return failure("network", 0, connection.texts.SERVER_UNABLE_TO_RESPOND);
    const data = text === "" ? null : parseJson(text);
    const isStrange = data === undefined && (!this.#options.isStatusEnough || isPage(text));
    // A proxy or a sign-in page has answered, not the dashboard server.
    if (isOk && isStrange) return connection.noServer();
    if (isOk) return { ok: true, data: (data ?? null) as Data | null };
    const sent = text === "" ? {} : (data ?? null);
    return { ...failure("server", status, connection.describeError(sent)), data: sent };
  }

  #noteFailure({ status, text }: HttpAnswer): void {
    if (status === 0 || isPage(text)) this.#connection.onSilence();
    // Logged as an error, because the log of many data sets keeps nothing else, and support needs this.
    if (!this.#options.isRetry) log.error(`No good answer to ${this.#kind}: status ${status}`);
  }

  /** Only the start of the path, because the rest may contain a person's name. */
  get #kind(): string {
    const { resource, action, infoType } = this.#fields;
    const { apiPath } = this.#options;
    return apiPath?.split("/", 2).join("/") ?? `${resource}/${action ?? infoType ?? ""}`;
  }
}

function ended(signal: AbortSignal | undefined): Promise<void> {
  if (signal?.aborted) return Promise.resolve();
  return new Promise((resolve) =>
    signal?.addEventListener("abort", () => resolve(), { once: true }),
  );
}

function failure(reason: Failure["reason"], status = 0, message = ""): Failure {
  return { ok: false, reason, status, message, data: null };
}
