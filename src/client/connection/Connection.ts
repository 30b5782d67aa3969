import { toObject } from "../../shared/core/json.ts";
import { LatestRequest } from "../../shared/core/LatestRequest.ts";
import { type MapOf, readText } from "../../shared/core/readers.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { LoadMask } from "../../shared/ui/LoadMask.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import { normalizeBaseUrl, originOf, type Scheme, schemeOf } from "./addresses.ts";
import { parseEventStream } from "./eventStream.ts";
import { createRefusal, type Failure, isTemporary } from "./Failure.ts";
import type { HttpClient, HttpExchange } from "./HttpClient.ts";
import { ServerRequest } from "./ServerRequest.ts";

/**
 * Servers write to an event stream at least every 30 seconds. After three times as long without data, the
 * stream must be broken.
 */
const STREAM_TIMEOUT_MS = 90_000;
/** The timeout for reverting a change. It is short, because the user's next change waits for this. */
const UNDO_TIMEOUT_MS = 15_000;

type FieldValue = string | number | boolean | null | undefined;
/** Fields of a request. Those with the value undefined are not sent. */
export type RequestFields = { readonly [name: string]: FieldValue };

export interface RequestOptions {
  /**
   * The text on the mask that blocks the page. With false, there is no mask, and the user can continue to
   * work.
   */
  readonly mask?: string | false;
  /** Called when the user cancels the request on its mask. By default, the request is then aborted. */
  readonly onCancel?: () => void;
  /** Aborts the request, which then fails with "replaced". */
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
  /** The body of the request, sent as JSON instead of form fields. */
  readonly json?: unknown;
  /** Sent with the fields in a multipart form, as the part `file`. */
  readonly file?: File | undefined;
  /** A path below the server's address. By default, requests go to `mobile.ashx`. */
  readonly apiPath?: string;
  /**
   * Sends the fields in the query string, with this HTTP method. The caller must encode their values, because
   * each resource expects another encoding.
   */
  readonly sendInQuery?: "GET" | "POST";
  /**
   * For requests that need no session, such as the sign-in. They neither wait for a running check of the
   * session nor renew an expired one.
   */
  readonly skipsSessionCheck?: boolean;
  /**
   * The request can safely be sent twice. It is repeated if its answer was lost because the client was in the
   * background or the session had expired.
   */
  readonly isRepeatable?: boolean;
  /**
   * Fields that turn this request into one that reverts its change. That request is sent if the user cancels
   * or there is no answer, because the server may have made the change anyway.
   */
  readonly undo?: RequestFields | undefined;
  /**
   * If the user cancels, or `signal` aborts, only the mask disappears. The request continues, and the caller
   * still gets its result.
   */
  readonly isIrreversible?: boolean;
  /**
   * The server may need minutes for this, and answer no other request meanwhile. The connection then seems
   * lost, but this request continues. If it were aborted and repeated, it would never finish.
   */
  readonly isLongRunning?: boolean;
  /** This request repeats a failed one. If it fails, too, that is not logged again. */
  readonly isRetry?: boolean;
  /** Also accepts an answer that isn't JSON, such as "OK". */
  readonly acceptsPlainText?: boolean;
  /**
   * Called right before the request is sent, and again if it is repeated in a new session. Returns the final
   * fields, or a failure if the request must not be sent.
   */
  readonly prepareFields?: (fields: RequestFields) => Promise<Answer<RequestFields>>;
}

/** The result of a request. `data` is null if the answer was empty. */
export type Answer<Data> = { readonly ok: true; readonly data: Data | null } | Failure;

export interface RefusedRequest {
  readonly instanceId: string;
  /**
   * The request can't be repeated automatically. Once there is a new session, a message asks the user to try
   * again.
   */
  readonly shouldNotifyUser: boolean;
}

/** Sends all requests to the dashboard server. */
export class Connection {
  #baseUrl = "";
  /** The id of the session, sent with every request. */
  instanceId = "";
  readonly #sessionSignals = new LatestRequest();
  readonly #lostSignals = new LatestRequest();
  readonly #restoredSignals = new LatestRequest();
  /** Aborts when the client gives up the session, for example after a logout, or when the server changes. */
  sessionEnded = this.#sessionSignals.nextSignal();
  /** Aborts when the server seems unreachable. */
  lostSignal = this.#lostSignals.nextSignal();
  /** Aborts when the server is reachable again. */
  restoredSignal = this.#restoredSignals.nextSignal();
  /** Settles when no check or renewal of the session is running. Requests wait for this. */
  waitForSessionCheck: () => Promise<void> = async () => undefined;
  /**
   * Called when a request was refused with the status 403. Returns false if the session is still valid: the
   * user then lacks a permission.
   */
  hasLostSession: (refused: RefusedRequest) => Promise<boolean> = async () => true;
  /** Called when a request got no answer, or only that of a proxy in front of the server. */
  onNoResponse: () => void = () => undefined;
  /** Called with each request and its answer, for the log. Requests with `sendInQuery` are left out. */
  onExchange: (exchange: HttpExchange) => void = () => undefined;
  /** Settles when the last failed change has been reverted. The next change waits for this. */
  undoFinished: Promise<unknown> = Promise.resolve();
  readonly http: HttpClient;
  readonly texts: Texts;
  readonly mask: LoadMask;
  readonly #messages: Messages;
  /** The scheme of the client's own page. */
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
    const baseUrl = this.toBaseUrl(address);
    if (baseUrl === this.#baseUrl) return;
    this.#baseUrl = baseUrl;
    // The session id must not be sent to another server.
    this.instanceId = "";
    this.http.cookieOrigin = originOf(baseUrl) ?? "";
    this.abortRequests();
  }

  get headers(): MapOf<string> {
    return { instanceId: this.instanceId };
  }

  toBaseUrl(address: string): string {
    return normalizeBaseUrl(address, this.scheme);
  }

  /** Aborts all requests and removes their masks. */
  abortRequests(): void {
    this.sessionEnded = this.#sessionSignals.nextSignal();
  }

  /**
   * Call when the server seems unreachable. Removes all masks, and aborts all requests except those with
   * `isLongRunning`.
   */
  abortShortRequests(): void {
    this.lostSignal = this.#lostSignals.nextSignal();
  }

  /**
   * Call when the server is reachable again. Requests with `isLongRunning` then return their answers. Those
   * without an answer fail, because their connection is lost.
   */
  finishLongRequests(): void {
    this.restoredSignal = this.#restoredSignals.nextSignal();
  }

  /** Sends a request to the server. Never rejects: if it fails, it returns a `Failure`. */
  async requestData<Data = unknown>(
    fields: RequestFields,
    options: RequestOptions = {},
  ): Promise<Answer<Data>> {
    const answer = await new ServerRequest(this, fields, options).send<Data>();
    // The undo runs without the caller's signal, which may be aborted by now.
    const { undo, signal, ...others } = options;
    if (undo && !answer.ok && isTemporary(answer)) {
      const undoOptions = { mask: false, isRepeatable: true, timeoutMs: UNDO_TIMEOUT_MS } as const;
      const undoRequest = new ServerRequest(
        this,
        { ...fields, ...undo },
        { ...others, ...undoOptions },
      );
      this.undoFinished = undoRequest.send();
    }
    return answer;
  }

  /** Calls one of the server's JSON services, by its path below the server's address. */
  requestService<Data = unknown>(
    apiPath: string,
    options: Omit<RequestOptions, "apiPath"> = {},
  ): Promise<Answer<Data>> {
    return this.requestData({}, { ...options, apiPath });
  }

  /** Yields the messages of an event stream until the server or the signal ends it. */
  async *streamEvents(apiPath: string, signal: AbortSignal): AsyncGenerator<unknown, void> {
    const { baseUrl, headers } = this;
    const request = { address: `${baseUrl}/${apiPath}`, headers, timeoutMs: STREAM_TIMEOUT_MS };
    yield* parseEventStream(this.http.streamText(request, signal));
  }

  /** Shows the message of a failure to the user, unless it is empty. */
  showFailure(failed: Failure): void {
    if (failed.message !== "") void this.#messages.alert("", failed.message);
  }

  /**
   * Finds the message for the user in the data of a failed request. `data` is null if the answer was
   * unreadable.
   */
  findErrorMessage(data: unknown): string {
    if (data === null) return this.texts.SERVER_UNABLE_TO_RESPOND;
    const { errorMessage, message, error, Error: fault, infoMessage } = toObject(data);
    // Servers may send all of these fields and leave most of them empty.
    const texts = [errorMessage, message, error, fault, infoMessage].map(readText);
    return texts.find(Boolean) ?? this.texts.IDS_UNEXPECTED_ERROR;
  }

  /** Returns the failure for an answer that doesn't come from a dashboard server, such as a web page. */
  createInvalidResponseFailure(): Failure {
    return createRefusal(this.texts.SERVER_CONNECTION_FAILURE);
  }
}
