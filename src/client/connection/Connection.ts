import { isPage } from "../../shared/core/isPage.ts";
import { parseJson, toObject } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import { readText } from "../../shared/core/readers.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { LoadMask } from "../../shared/ui/LoadMask.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import { applyBaseUrl, originOf, type Scheme, schemeOf } from "./addresses.ts";
import { readEvents } from "./eventStream.ts";
import { type Failure, isPassing, isUntried, toRefusal } from "./Failure.ts";
import { type HttpAnswer, type HttpClient, type HttpExchange, SILENCE } from "./HttpClient.ts";
import { writeRequest } from "./writeRequest.ts";

/** Servers write something every half minute at the latest, if only to say that they are there. */
const SILENT_STREAM_MS = 90_000;
/** Whoever chooses again waits for it. */
const UNDO_TIMEOUT_MS = 15_000;

type FieldValue = string | number | boolean | null | undefined;
/** The form fields of a request. Those that are undefined are not sent. */
export type RequestFields = { readonly [name: string]: FieldValue };

export interface RequestOptions {
  /** The text under which the client waits; false lets the user go on meanwhile. */
  readonly mask?: string | false;
  /** How the user ends the wait under the mask, where more than this question ends with it. */
  readonly onCancel?: () => void;
  /** Ends the question: its answer comes as "replaced". */
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
  /** A JSON body in place of form fields. */
  readonly json?: unknown;
  /** Goes with the fields, as the part `file` of a form in several parts. */
  readonly file?: File | undefined;
  /** A REST path below the server's address in place of the mobile handler. */
  readonly apiPath?: string;
  /**
   * Sends the fields in the address, as lists and searches of the catalogue want it. They stand
   * there as given: each resource has its own way of encoding them.
   */
  readonly inAddress?: "GET" | "POST";
  /** A lost session is not renewed for this request. */
  readonly disallowReconnect?: boolean;
  /**
   * It changes nothing at the server, or comes to the same if it arrives twice. If no answer came because
   * the client was in the background or the session had ended, it is asked again by itself.
   */
  readonly isRepeatable?: boolean;
  /**
   * What the question has to say instead for everything to stay as it is. Its user may give it up, or its
   * answer be lost, when the server has done it already: then the server is asked for this.
   */
  readonly undo?: RequestFields | undefined;
  /** Nobody can undo it once it is sent. Whoever ends the wait then still hears what has come of it. */
  readonly isFinal?: boolean;
  /**
   * The server may work on it for minutes, and answer nothing else meanwhile. So it goes on when the line
   * seems to be gone: asked anew each time, it would never be done.
   */
  readonly isLasting?: boolean;
  /** It is asked now and then until it is answered: one failure in the log is enough. */
  readonly isRetry?: boolean;
  /** The server may say anything with its good status, such as "OK". */
  readonly isStatusEnough?: boolean;
  /**
   * Gives the fields as they are to be sent once the session was looked after, or why they can't be. In
   * the next session, it is asked again.
   */
  readonly prepare?: (fields: RequestFields) => Promise<Answer<RequestFields>>;
}

/** What a request came to. An answer without content has the data null. */
export type Answer<Data> = { readonly ok: true; readonly data: Data | null } | Failure;

/** What ends a question before its answer comes. */
interface Ends {
  /** Its session is given up, or its server left. */
  readonly left: AbortSignal;
  /** The server seems to be gone. */
  readonly lost: AbortSignal;
  /** Its user waits no longer. */
  readonly waiting: AbortSignal;
}

export interface RefusingSession {
  readonly instanceId: string;
  /** Its user has to ask again, and is to hear when that is of use. */
  readonly owesNotice: boolean;
}

/** All conversation with the dashboard server. */
export class Connection {
  #baseUrl = "";
  /** The key of the session, sent along with every request. */
  instanceId = "";
  /** Ends what is asked now, once its session is given up or its server left. */
  #leaving = new AbortController();
  /** Ends what is asked now, once the server seems to be gone. */
  #losing = new AbortController();
  /** Ends what has gone on since, once it is back: that may hang on the line that was lost. */
  #returning = new AbortController();
  /** Settles once the session was looked after, as after a sleep of the client. What is asked waits for that. */
  sessionCheck: () => Promise<void> = async () => undefined;
  /**
   * Looks after a session in which the server has refused something, and tells whether it had ended.
   * Servers refuse with the same status what the user has no right to.
   */
  hasLostSession: (refused: RefusingSession) => Promise<boolean> = async () => true;
  /** A request got no answer, or that of a host which stands before the server. */
  onSilence: () => void = () => undefined;
  /** Sees every exchange of form fields or JSON before its sender does. */
  onExchange: (exchange: HttpExchange) => void = () => undefined;
  /** Puts right what was done without an answer. */
  #undoing: Promise<unknown> = Promise.resolve();
  readonly http: HttpClient;
  readonly #texts: Texts;
  readonly #mask: LoadMask;
  readonly #messages: Messages;
  /** Of the client's own page. */
  readonly scheme: Scheme;

  constructor(
    http: HttpClient,
    texts: Texts,
    mask: LoadMask,
    messages: Messages,
    pageAddress: string,
  ) {
    this.http = http;
    this.#texts = texts;
    this.#mask = mask;
    this.#messages = messages;
    this.scheme = schemeOf(pageAddress);
  }

  get baseUrl(): string {
    return this.#baseUrl;
  }

  set baseUrl(address: string) {
    const baseUrl = this.baseUrlOf(address);
    if (baseUrl === this.#baseUrl) return;
    this.#baseUrl = baseUrl;
    // A session is no business of any other server.
    this.instanceId = "";
    this.http.cookieOrigin = originOf(baseUrl) ?? "";
    this.endRequests();
  }

  baseUrlOf(address: string): string {
    return applyBaseUrl(address, this.scheme);
  }

  /** Ends whatever is still asked, and with it the masks over the page. */
  endRequests(): void {
    this.#leaving.abort();
    this.#leaving = new AbortController();
  }

  /** The server seems to be gone. Nobody is to wait for it, but what is lasting may still be answered. */
  loseRequests(): void {
    this.#losing.abort();
    this.#losing = new AbortController();
  }

  /** The server is back. What it has answered meanwhile counts now, and all else is to be asked again. */
  resumeRequests(): void {
    this.#returning.abort();
    this.#returning = new AbortController();
  }

  /** Sends a request and settles in any case; it never rejects. */
  async requestData<Data = unknown>(
    fields: RequestFields,
    options: RequestOptions = {},
  ): Promise<Answer<Data>> {
    const answer = await this.#request<Data>(fields, options);
    // Its user may have left by then.
    const { undo, signal, ...others } = options;
    if (undo && !answer.ok && isPassing(answer)) {
      this.#undoing = this.#request(
        { ...fields, ...undo },
        { ...others, mask: false, isRepeatable: true, timeoutMs: UNDO_TIMEOUT_MS },
      );
    }
    return answer;
  }

  /** Asks one of the server's services that speak JSON, by its path below the server's address. */
  requestService<Data = unknown>(
    apiPath: string,
    options: Omit<RequestOptions, "apiPath"> = {},
  ): Promise<Answer<Data>> {
    return this.requestData({}, { ...options, apiPath });
  }

  async #request<Data>(fields: RequestFields, options: RequestOptions): Promise<Answer<Data>> {
    if (this.#baseUrl === "") return this.#read(SILENCE);
    const mask = options.mask ?? this.#texts.LOADING;
    const waiting = new AbortController();
    const endWait = () => {
      waiting.abort();
      release();
    };
    const { onCancel = endWait } = options;
    const release = mask === false ? () => {} : this.#mask.show(mask, onCancel);
    const { signal: lost } = this.#losing;
    // Whoever has asked may leave while the session is looked after.
    const unmasking = [options.signal, lost];
    for (const signal of unmasking) signal?.addEventListener("abort", release);
    try {
      const ends = { left: this.#leaving.signal, lost, waiting: waiting.signal };
      const answer = await this.#ask<Data>(fields, options, ends);
      // A server that does not know the session has done nothing.
      const isUndone = !answer.ok && answer.reason === "session" && answer.status === 403;
      // Whoever brings back what was lost must not take this for still on its way.
      const isGivenUp = ends.left.aborted || lost.aborted;
      return isUndone && !isGivenUp && isAskedAgain(options)
        ? await this.#ask(fields, options, ends)
        : answer;
    } finally {
      for (const signal of unmasking) signal?.removeEventListener("abort", release);
      release();
    }
  }

  /** The messages of an event stream that the server offers, until it or the signal ends them. */
  async *followEvents(apiPath: string, signal: AbortSignal): AsyncGenerator<unknown, void> {
    const { baseUrl, instanceId } = this;
    const address = `${baseUrl}/${apiPath}`;
    const request = { address, headers: { instanceId }, timeoutMs: SILENT_STREAM_MS };
    yield* readEvents(this.http.listen(request, signal));
  }

  /** Tells the user of a failure, unless there is nothing that he or she should know. */
  showFailure(failed: Failure): void {
    if (failed.message !== "") void this.#messages.alert("", failed.message);
  }

  /** The user-facing text of what the server sent with a refusal; null when nothing could be read. */
  describeError(data: unknown): string {
    if (data === null) return this.#texts.SERVER_UNABLE_TO_RESPOND;
    const { errorMessage, message, error, Error: fault, infoMessage } = toObject(data);
    // Servers may send all of these fields, and most of them empty.
    const texts = [errorMessage, message, error, fault, infoMessage].map(readText);
    return texts.find(Boolean) ?? this.#texts.IDS_UNEXPECTED_ERROR;
  }

  /** What answered is no dashboard server, though it answered well. */
  noServer(): Failure {
    return toRefusal(this.#texts.SERVER_CONNECTION_FAILURE);
  }

  async #ask<Data>(
    fields: RequestFields,
    options: RequestOptions,
    { left, lost, waiting }: Ends,
  ): Promise<Answer<Data>> {
    const ready = await Promise.race([this.#prepare(fields, options), ended(waiting)]);
    if (ready && !ready.ok) return ready;
    if (waiting.aborted) return failure("network", SILENCE, "");
    const { instanceId } = this;
    const givenUp = options.isFinal ? undefined : waiting;
    const late = this.#whenLate(options, lost);
    const signals = [options.signal, left, late, givenUp];
    const answer = await this.#send(ready?.data ?? fields, options, signals);
    // What comes meanwhile waits until its user goes on here: he or she may go elsewhere, or to the sign-in.
    if (lost.aborted) await Promise.race([options.signal, left, late].map(ended));
    const isLost =
      answer.status === 403 &&
      (await Promise.race([this.#hasLostSession(options, instanceId), ended(givenUp)]));
    if (options.signal?.aborted) return failure("replaced", answer, "");
    if (left.aborted) return failure("session", answer, "");
    // The server may have got the question all the same. The user knows that no answer came.
    if (givenUp?.aborted) return failure("network", answer, "");
    if (isLost) return failure("session", answer, "");
    const read = this.#read<Data>(answer, options);
    if (read.ok) return read;
    // What the server has tried in vain is told: asked again, it would only keep that busy once more.
    if (late.aborted && isUntried(read)) return failure("session", answer, "");
    this.#noteFailure(answer, fields, options);
    return read;
  }

  /**
   * No answer is waited for after that: the loss of the server, or its return for what is lasting. What has
   * only waited here for the session goes no further without it.
   */
  #whenLate({ isLasting }: RequestOptions, lost: AbortSignal): AbortSignal {
    return isLasting && !lost.aborted ? this.#returning.signal : lost;
  }

  #noteFailure({ status, text }: HttpAnswer, fields: RequestFields, options: RequestOptions): void {
    if (status === 0 || isPage(text)) this.onSilence();
    // Many servers have nothing but errors kept in the log. Support has to find the cause with these.
    if (!options.isRetry)
      log.error(`No good answer to ${kindOf(fields, options)}: status ${status}`);
  }

  async #prepare(
    fields: RequestFields,
    { disallowReconnect, prepare, undo }: RequestOptions,
  ): Promise<Answer<RequestFields>> {
    if (!disallowReconnect) await this.sessionCheck();
    // Whoever chooses again is not to be overtaken by what puts the last choice right.
    if (undo) await this.#undoing;
    return prepare ? prepare(fields) : { ok: true, data: fields };
  }

  async #hasLostSession(options: RequestOptions, instanceId: string): Promise<boolean> {
    if (options.disallowReconnect) return true;
    const owesNotice = options.mask !== false && !isAskedAgain(options);
    // It may be given up before the server has told.
    const isGivenUp = ended(this.#losing.signal).then(() => true);
    return Promise.race([this.hasLostSession({ instanceId, owesNotice }), isGivenUp]);
  }

  async #send(
    fields: RequestFields,
    options: RequestOptions,
    signals: readonly (AbortSignal | undefined)[],
  ): Promise<HttpAnswer> {
    const request = { ...writeRequest(this, fields, options), signals };
    const answer = await this.http.send(request);
    const isEnded = signals.some((each) => each?.aborted);
    if (!isEnded && !options.inAddress) this.onExchange({ request, answer });
    return answer;
  }

  #read<Data>(answer: HttpAnswer, { isStatusEnough }: RequestOptions = {}): Answer<Data> {
    if (answer.status === 0) {
      return failure("network", answer, this.#texts.SERVER_UNABLE_TO_RESPOND);
    }
    const data = answer.text === "" ? null : parseJson(answer.text);
    const isStrange = data === undefined && (!isStatusEnough || isPage(answer.text));
    // A page in place of data: a proxy or a sign-in page answered, not the dashboard server.
    if (answer.isOk && isStrange) return this.noServer();
    if (answer.isOk) return { ok: true, data: (data ?? null) as Data | null };
    const sent = answer.text === "" ? {} : (data ?? null);
    return { ...failure("server", answer, this.describeError(sent)), data: sent };
  }
}

/** What a lost session has kept the server from doing, its user need not ask for again. */
function isAskedAgain({ disallowReconnect, isRepeatable, prepare }: RequestOptions): boolean {
  return !disallowReconnect && (isRepeatable === true || prepare !== undefined);
}

/** What kind of question it was. The rest of its path may name a person. */
function kindOf(
  { resource, action, infoType }: RequestFields,
  { apiPath }: RequestOptions,
): string {
  return apiPath?.split("/", 2).join("/") ?? `${resource}/${action ?? infoType ?? ""}`;
}

function ended(signal: AbortSignal | undefined): Promise<void> {
  if (signal?.aborted) return Promise.resolve();
  return new Promise((resolve) =>
    signal?.addEventListener("abort", () => resolve(), { once: true }),
  );
}

function failure(reason: Failure["reason"], answer: HttpAnswer, message: string): Failure {
  return { ok: false, reason, status: answer.status, message, data: null };
}
