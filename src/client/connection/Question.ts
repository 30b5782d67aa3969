import { before } from "../../shared/core/inTime.ts";
import { isPage } from "../../shared/core/isPage.ts";
import { parseJson } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import type { Answer, Connection, RequestFields, RequestOptions } from "./Connection.ts";
import { type Failure, isUntried } from "./Failure.ts";
import { type HttpAnswer, SILENCE } from "./HttpClient.ts";
import { writeRequest } from "./writeRequest.ts";

/**
 * One question to the server, which is sent once the session was looked after. Its asker hears the answer, or
 * why there is none:
 *
 * - "replaced": the asker itself has ended it.
 * - "network": nothing has come. Without a message, its user has ended the wait; what is final goes on then.
 * - "session": the session was given up, or the server seems to be gone. Without a server, what is lasting
 *   goes on, though nobody waits for it, and is answered when that is back.
 * - "session", too: the server no longer knows the session. What may be asked again is, in the next one. Of
 *   all else, its user is told to try again.
 * - "server": that has refused it or failed.
 *
 * Only what was sent by then goes on.
 */
export class Question {
  readonly #connection: Connection;
  readonly #fields: RequestFields;
  readonly #options: RequestOptions;
  readonly #left: AbortSignal;
  readonly #lost: AbortSignal;
  /** Its user ends the wait. */
  readonly #cancelling = new AbortController();

  constructor(connection: Connection, fields: RequestFields, options: RequestOptions) {
    this.#connection = connection;
    this.#fields = fields;
    this.#options = options;
    this.#left = connection.left;
    this.#lost = connection.lost;
  }

  /** Settles in any case; it never rejects. */
  async ask<Data>(): Promise<Answer<Data>> {
    const { baseUrl, mask, texts } = this.#connection;
    if (baseUrl === "") return this.#read(SILENCE);
    const { mask: text = texts.LOADING, onCancel = () => this.#cancelling.abort() } = this.#options;
    const release = text === false ? () => {} : mask.show(text, onCancel);
    const { signal = this.#left } = this.#options;
    // Nobody waits for it after that, though it may go on.
    const over = AbortSignal.any([signal, this.#left, this.#lost, this.#cancelling.signal]);
    over.addEventListener("abort", release, { once: true });
    try {
      const answer = await this.#askOnce<Data>();
      // A server that does not know the session has done nothing.
      const isUndone = !answer.ok && answer.reason === "session" && answer.status === 403;
      return isUndone && this.#isAskedAgain && !over.aborted ? await this.#askOnce() : answer;
    } finally {
      release();
      // Browsers would else keep it as long as the session.
      this.#cancelling.abort();
    }
  }

  async #askOnce<Data>(): Promise<Answer<Data>> {
    const { isFinal, isLasting, signal } = this.#options;
    const ready = await this.#whenReady();
    if (!ready.ok) return ready;
    const { back, instanceId } = this.#connection;
    const cancelled = isFinal ? undefined : this.#cancelling.signal;
    // What hangs on a line that was lost is not waited for once there is another.
    const late = isLasting ? back : this.#lost;
    const ends = [signal, this.#left, cancelled, late];
    const answer = await this.#send(ready.data ?? this.#fields, ends);
    // What comes meanwhile waits until its user goes on here: he or she may go elsewhere, or to the sign-in.
    if (this.#lost.aborted) await Promise.race(ends.map(ended));
    const isLost = answer.status === 403 && (await this.#hasLostSession(instanceId, cancelled));
    if (signal?.aborted) return failure("replaced");
    if (this.#left.aborted) return failure("session");
    // The server may have got the question all the same. The user knows that no answer came.
    if (cancelled?.aborted) return failure("network");
    if (isLost) return failure("session", answer.status);
    const read = this.#read<Data>(answer);
    if (read.ok) return read;
    // What the server has tried in vain is told: asked again, it would only keep that busy once more.
    if (late.aborted && isUntried(read)) return failure("session");
    this.#noteFailure(answer);
    return read;
  }

  /** What has only waited here for the session goes no further without it. */
  async #whenReady(): Promise<Answer<RequestFields>> {
    const { signal: cancelled } = this.#cancelling;
    const ready = await before([cancelled, this.#left, this.#lost], this.#prepare());
    if (cancelled.aborted) return failure("network");
    return ready && !this.#left.aborted && !this.#lost.aborted ? ready : failure("session");
  }

  async #prepare(): Promise<Answer<RequestFields>> {
    const { disallowReconnect, prepare, undo } = this.#options;
    if (!disallowReconnect) await this.#connection.sessionCheck();
    // Whoever chooses again is not to be overtaken by what puts the last choice right.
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

  /** Unless the server still knows the session. That may be given up before it has told. */
  async #hasLostSession(instanceId: string, cancelled: AbortSignal | undefined): Promise<boolean> {
    const { disallowReconnect, mask } = this.#options;
    if (disallowReconnect) return true;
    const connection = this.#connection;
    const owesNotice = mask !== false && !this.#isAskedAgain;
    const told = connection.hasLostSession({ instanceId, owesNotice });
    if ((await before([cancelled, connection.lost], told)) === false) return false;
    // Who tries again before the notice comes would take it for a word on the second try.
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
    // A page in place of data: a proxy or a sign-in page answered, not the dashboard server.
    if (isOk && isStrange) return connection.noServer();
    if (isOk) return { ok: true, data: (data ?? null) as Data | null };
    const sent = text === "" ? {} : (data ?? null);
    return { ...failure("server", status, connection.describeError(sent)), data: sent };
  }

  #noteFailure({ status, text }: HttpAnswer): void {
    if (status === 0 || isPage(text)) this.#connection.onSilence();
    // Many servers have nothing but errors kept in the log. Support has to find the cause with these.
    if (!this.#options.isRetry) log.error(`No good answer to ${this.#kind}: status ${status}`);
  }

  /** The rest of its path may name a person. */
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
