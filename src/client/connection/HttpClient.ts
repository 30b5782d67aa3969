import { bytesToBase64 } from "../../shared/core/base64.ts";
import { log } from "../../shared/core/log.ts";
import { untilAborted } from "../../shared/core/withTimeout.ts";
import { BackgroundMonitor } from "./BackgroundMonitor.ts";

export const REQUEST_TIMEOUT_MS = 240_000;

export interface HttpRequest {
  readonly address: string;
  readonly method?: "GET" | "POST";
  readonly headers?: { readonly [name: string]: string };
  readonly body?: string | URLSearchParams | FormData;
  /** The request fails when no data has arrived for this time. */
  readonly timeoutMs?: number | undefined;
  /** The request is aborted when one of these signals aborts. */
  readonly signals?: readonly (AbortSignal | undefined)[];
  /** The request can safely be sent twice. True by default for GET. */
  readonly isRepeatable?: boolean | undefined;
  /** Lets the browser use its cached copy if the server confirms that it is current. */
  readonly isCacheable?: boolean;
  /** Sends cookies, although the address is not that of the current server. */
  readonly sendsCookies?: boolean;
}

/** `status` is 0 if there was no response. */
export interface HttpAnswer {
  readonly status: number;
  readonly isOk: boolean;
  readonly text: string;
  /** The final address, if the request was redirected. */
  readonly redirectedTo?: string;
}

export interface HttpExchange {
  readonly request: HttpRequest;
  readonly answer: HttpAnswer;
}

export const NO_RESPONSE: HttpAnswer = { status: 0, isOk: false, text: "" };

/** Aborts a request when no data has arrived for too long, or when one of the signals aborts. */
class RequestTimeout {
  readonly #ending = new AbortController();
  readonly #timeoutMs: number;
  readonly #signals: readonly (AbortSignal | undefined)[];
  #timer: ReturnType<typeof setTimeout>;

  constructor(timeoutMs = REQUEST_TIMEOUT_MS, signals: HttpRequest["signals"] = []) {
    this.#timeoutMs = timeoutMs;
    this.#signals = signals;
    this.#timer = setTimeout(this.abort, timeoutMs);
    for (const signal of signals) signal?.addEventListener("abort", this.abort, { once: true });
    if (signals.some((signal) => signal?.aborted)) this.abort();
  }

  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  readonly abort = (): void => this.#ending.abort();

  /** Call when data has arrived. The time without data is then counted from the start again. */
  restart(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.abort, this.#timeoutMs);
  }

  stop(): void {
    clearTimeout(this.#timer);
    for (const signal of this.#signals) signal?.removeEventListener("abort", this.abort);
  }
}

/** Sends all HTTP requests of the client. Its methods never reject, and always end after a timeout. */
export class HttpClient {
  readonly #fetch: (request: Request) => Promise<Response>;
  readonly #background: BackgroundMonitor;
  /**
   * Only this origin and the page's own get cookies, because many servers refuse cross-origin requests with
   * cookies.
   */
  cookieOrigin = "";
  /** Responses that are still arriving, with the time of their last data. */
  readonly #incomingResponses = new Map<Promise<unknown>, number>();

  constructor(
    fetch: (request: Request) => Promise<Response>,
    background = new BackgroundMonitor(),
  ) {
    this.#fetch = fetch;
    this.#background = background;
  }

  /** Repeats the request if the answer may have been lost because the client was in the background. */
  async send(request: HttpRequest): Promise<HttpAnswer> {
    const { method = "GET", signals = [], isRepeatable = method === "GET" } = request;
    for (;;) {
      const wasSuspended = this.#background.createSuspensionCheck();
      const answer = await this.#sendOnce(request);
      const isAborted = signals.some((signal) => signal?.aborted);
      if (answer.status !== 0 || !isRepeatable || isAborted || !wasSuspended()) return answer;
      await untilAborted(signals, this.#background.waitUntilAwake());
    }
  }

  async #sendOnce(request: HttpRequest): Promise<HttpAnswer> {
    const timeout = new RequestTimeout(request.timeoutMs, request.signals);
    try {
      const response = await this.#fetchResponse(request, timeout.signal);
      const { status, ok: isOk, redirected, url } = response;
      const text = await this.#readResponse(response, timeout, (trackedResponse) =>
        trackedResponse.text(),
      );
      return { status, isOk, text, ...(redirected && { redirectedTo: url }) };
    } catch (error) {
      if (!timeout.signal.aborted) log.debug("No answer from the server", error);
      return NO_RESPONSE;
    } finally {
      timeout.stop();
    }
  }

  /** Settles when all responses that have started to arrive are complete. */
  async waitForIncomingResponses(): Promise<void> {
    await Promise.allSettled(this.#incomingResponses.keys());
  }

  hasReceivedDataWithin(timeMs: number): boolean {
    const since = performance.now() - timeMs;
    return [...this.#incomingResponses.values()].some((receivedAt) => receivedAt > since);
  }

  /** Restarts the timeout whenever data arrives, so that slow responses are not aborted. */
  #readResponse<Content>(
    response: Response,
    timeout: RequestTimeout,
    read: (trackedResponse: Response) => Promise<Content>,
  ): Promise<Content> {
    const recordArrival = () => this.#incomingResponses.set(content, performance.now());
    const trackingStream = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform(chunk, controller) {
        timeout.restart();
        recordArrival();
        controller.enqueue(chunk);
      },
    });
    // Don't copy the status of the response. If it is 204, browsers refuse to create another response with a
    // body.
    const { body, headers } = response;
    const content = read(new Response(body?.pipeThrough(trackingStream), { headers }));
    recordArrival();
    return content.finally(() => this.#incomingResponses.delete(content));
  }

  /**
   * Yields the response in parts, while the server is writing it. Ends when no data has arrived for
   * `timeoutMs`, because a connection may break without an error.
   */
  async *streamText(request: HttpRequest, signal: AbortSignal): AsyncGenerator<string, void> {
    const timeout = new RequestTimeout(request.timeoutMs, [signal]);
    try {
      const { ok, body } = await this.#fetchResponse(request, timeout.signal);
      const reader = ok ? body?.pipeThrough(new TextDecoderStream()).getReader() : undefined;
      for (;;) {
        const chunk = await reader?.read();
        if (!chunk || chunk.done) return;
        timeout.restart();
        yield chunk.value;
      }
    } catch (error) {
      if (!timeout.signal.aborted) log.debug("The server has stopped writing", error);
    } finally {
      timeout.stop();
      timeout.abort();
    }
  }

  #fetchResponse(
    { address, method = "GET", headers = {}, body, isCacheable, sendsCookies }: HttpRequest,
    signal: AbortSignal,
  ): Promise<Response> {
    const cache = isCacheable ? "no-cache" : "no-store";
    const includesCookies = sendsCookies || new URL(address).origin === this.cookieOrigin;
    const credentials = includesCookies ? "include" : "same-origin";
    const options = { method, headers, body: body ?? null };
    return this.#fetch(new Request(address, { ...options, cache, credentials, signal }));
  }

  /** Returns an image or another file as a data URL, or undefined if it can't be loaded. */
  async fetchAsDataUrl(
    address: string,
    timeoutMs: number,
    signal?: AbortSignal,
  ): Promise<string | undefined> {
    const timeout = new RequestTimeout(timeoutMs, [signal]);
    try {
      const response = await this.#fetchResponse({ address, isCacheable: true }, timeout.signal);
      if (!response.ok) return undefined;
      const file = await this.#readResponse(response, timeout, (trackedResponse) =>
        trackedResponse.blob(),
      );
      // The server or a proxy has sent an HTML page instead of the file.
      if (file.type.startsWith("text/html")) return undefined;
      return `data:${file.type};base64,${bytesToBase64(new Uint8Array(await file.arrayBuffer()))}`;
    } catch (error) {
      log.debug("A file did not come", error);
      return undefined;
    } finally {
      timeout.stop();
    }
  }
}
