import { toObject } from "../../shared/core/json.ts";
import { Latest } from "../../shared/core/Latest.ts";
import { type MapOf, readText } from "../../shared/core/readers.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { LoadMask } from "../../shared/ui/LoadMask.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import { applyBaseUrl, originOf, type Scheme, schemeOf } from "./addresses.ts";
import { readEvents } from "./eventStream.ts";
import { type Failure, isPassing, toRefusal } from "./Failure.ts";
import type { HttpClient, HttpExchange } from "./HttpClient.ts";
import { Question } from "./Question.ts";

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
  readonly #leaving = new Latest();
  readonly #losing = new Latest();
  readonly #returning = new Latest();
  /** Aborts once the present session is given up, or its server left. */
  left = this.#leaving.next();
  /** Aborts once the server seems to be gone. */
  lost = this.#losing.next();
  /** Aborts once the server is back. */
  back = this.#returning.next();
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
  /** Settles once it is put right what was done without an answer. */
  undone: Promise<unknown> = Promise.resolve();
  readonly http: HttpClient;
  readonly texts: Texts;
  readonly mask: LoadMask;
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
    this.texts = texts;
    this.mask = mask;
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

  /** What the server learns with each request from whoever is signed in. */
  get headers(): MapOf<string> {
    return { instanceId: this.instanceId };
  }

  baseUrlOf(address: string): string {
    return applyBaseUrl(address, this.scheme);
  }

  /** Ends whatever is still asked, and with it the masks over the page. */
  endRequests(): void {
    this.left = this.#leaving.next();
  }

  /** The server seems to be gone. Nobody is to wait for it, but what is lasting may still be answered. */
  loseRequests(): void {
    this.lost = this.#losing.next();
  }

  /** The server is back. What it has answered meanwhile counts now, and all else is to be asked again. */
  resumeRequests(): void {
    this.back = this.#returning.next();
  }

  /** Sends a request and settles in any case; it never rejects. */
  async requestData<Data = unknown>(
    fields: RequestFields,
    options: RequestOptions = {},
  ): Promise<Answer<Data>> {
    const answer = await new Question(this, fields, options).ask<Data>();
    // Its user may have left by then.
    const { undo, signal, ...others } = options;
    if (undo && !answer.ok && isPassing(answer)) {
      const waiting = { mask: false, isRepeatable: true, timeoutMs: UNDO_TIMEOUT_MS } as const;
      const undoing = new Question(this, { ...fields, ...undo }, { ...others, ...waiting });
      this.undone = undoing.ask();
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

  /** The messages of an event stream that the server offers, until it or the signal ends them. */
  async *followEvents(apiPath: string, signal: AbortSignal): AsyncGenerator<unknown, void> {
    const { baseUrl, headers } = this;
    const request = { address: `${baseUrl}/${apiPath}`, headers, timeoutMs: SILENT_STREAM_MS };
    yield* readEvents(this.http.listen(request, signal));
  }

  /** Tells the user of a failure, unless there is nothing that he or she should know. */
  showFailure(failed: Failure): void {
    if (failed.message !== "") void this.#messages.alert("", failed.message);
  }

  /** Words for the user from what the server sent with a refusal, which is null if nobody can read it. */
  describeError(data: unknown): string {
    if (data === null) return this.texts.SERVER_UNABLE_TO_RESPOND;
    const { errorMessage, message, error, Error: fault, infoMessage } = toObject(data);
    // Servers may send all of these fields, and most of them empty.
    const texts = [errorMessage, message, error, fault, infoMessage].map(readText);
    return texts.find(Boolean) ?? this.texts.IDS_UNEXPECTED_ERROR;
  }

  /** What answered is no dashboard server, though it answered well. */
  noServer(): Failure {
    return toRefusal(this.texts.SERVER_CONNECTION_FAILURE);
  }
}
