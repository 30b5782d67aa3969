import { encodeBytes } from "../../shared/core/base64.ts";
import { before } from "../../shared/core/inTime.ts";
import { log } from "../../shared/core/log.ts";
import { Sleep } from "./Sleep.ts";

export const REQUEST_TIMEOUT_MS = 240_000;

export interface HttpRequest {
  readonly address: string;
  readonly method?: "GET" | "POST";
  readonly headers?: { readonly [name: string]: string };
  readonly body?: string | URLSearchParams | FormData;
  /** For so long, nothing may come. */
  readonly timeoutMs?: number | undefined;
  /** Any of these ends the exchange. */
  readonly signals?: readonly (AbortSignal | undefined)[];
  /** The server may be asked again: nothing changes by that. What is got never does. */
  readonly isRepeatable?: boolean | undefined;
  /** The browser asks whether what it has kept is still the newest, which then need not come again. */
  readonly isFile?: boolean;
  /** It gets cookies though it is for another server than the one in use. */
  readonly takesCookies?: boolean;
}

/** What came back; without any answer the status is 0. */
export interface HttpAnswer {
  readonly status: number;
  readonly isOk: boolean;
  readonly text: string;
  /** Where the host has led to from the address that was asked for. */
  readonly ledTo?: string;
}

export interface HttpExchange {
  readonly request: HttpRequest;
  readonly answer: HttpAnswer;
}

export const SILENCE: HttpAnswer = { status: 0, isOk: false, text: "" };

/** Ends an exchange when nothing more comes for its time, or with any of the signals. */
class Patience {
  readonly #ending = new AbortController();
  readonly #timeoutMs: number;
  readonly #signals: readonly (AbortSignal | undefined)[];
  #timer: ReturnType<typeof setTimeout>;

  constructor(timeoutMs = REQUEST_TIMEOUT_MS, signals: HttpRequest["signals"] = []) {
    this.#timeoutMs = timeoutMs;
    this.#signals = signals;
    this.#timer = setTimeout(this.end, timeoutMs);
    for (const signal of signals) signal?.addEventListener("abort", this.end, { once: true });
    if (signals.some((signal) => signal?.aborted)) this.end();
  }

  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  readonly end = (): void => this.#ending.abort();

  /** Something has come: the time begins anew. */
  renew(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.end, this.#timeoutMs);
  }

  /** Nothing is waited for any longer. */
  rest(): void {
    clearTimeout(this.#timer);
    for (const signal of this.#signals) signal?.removeEventListener("abort", this.end);
  }
}

/** The client's one way to a server. An exchange always ends, and never by throwing. */
export class HttpClient {
  readonly #fetch: (request: Request) => Promise<Response>;
  readonly #sleep: Sleep;
  /** Beside the page's own host, the one that gets cookies: many servers refuse requests with them. */
  cookieOrigin = "";
  /** What has begun to come, and when its last part did. */
  readonly #coming = new Map<Promise<unknown>, number>();

  constructor(fetch: (request: Request) => Promise<Response>, sleep = new Sleep()) {
    this.#fetch = fetch;
    this.#sleep = sleep;
  }

  /** Asks again where the answer may have been lost only because the client was in the background. */
  async send(request: HttpRequest): Promise<HttpAnswer> {
    const { method = "GET", signals = [], isRepeatable = method === "GET" } = request;
    for (;;) {
      const isLostInSleep = this.#sleep.watch();
      const answer = await this.#sendOnce(request);
      const isGivenUp = signals.some((signal) => signal?.aborted);
      if (answer.status !== 0 || !isRepeatable || isGivenUp || !isLostInSleep()) return answer;
      await before(signals, this.#sleep.over());
    }
  }

  async #sendOnce(request: HttpRequest): Promise<HttpAnswer> {
    const patience = new Patience(request.timeoutMs, request.signals);
    try {
      const response = await this.#ask(request, patience.signal);
      const { status, ok: isOk, redirected, url } = response;
      const text = await this.#receive(response, patience, (whole) => whole.text());
      return { status, isOk, text, ...(redirected && { ledTo: url }) };
    } catch (error) {
      if (!patience.signal.aborted) log.debug("No answer from the server", error);
      return SILENCE;
    } finally {
      patience.rest();
    }
  }

  /** Settles once all answers are here that have begun to come. */
  async arrived(): Promise<void> {
    await Promise.allSettled(this.#coming.keys());
  }

  /** Something long is on its way, of which a part has come within this time. */
  isReceiving(latelyMs: number): boolean {
    const since = performance.now() - latelyMs;
    return [...this.#coming.values()].some((heardAt) => heardAt > since);
  }

  /** A slow line may take long for it: the time-out is for silence. */
  #receive<Content>(
    response: Response,
    patience: Patience,
    read: (whole: Response) => Promise<Content>,
  ): Promise<Content> {
    const note = () => this.#coming.set(content, performance.now());
    const noticed = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform(part, passedOn) {
        patience.renew();
        note();
        passedOn.enqueue(part);
      },
    });
    // With its status, browsers refuse an empty answer (204).
    const { body, headers } = response;
    const content = read(new Response(body?.pipeThrough(noticed), { headers }));
    note();
    return content.finally(() => this.#coming.delete(content));
  }

  /**
   * Gives what the server writes, as it comes, until either side ends it. A line may break without a
   * word: silence for the time-out is the end, too.
   */
  async *listen(request: HttpRequest, signal: AbortSignal): AsyncGenerator<string, void> {
    const patience = new Patience(request.timeoutMs, [signal]);
    try {
      const { ok, body } = await this.#ask(request, patience.signal);
      const reader = ok ? body?.pipeThrough(new TextDecoderStream()).getReader() : undefined;
      for (;;) {
        const part = await reader?.read();
        if (!part || part.done) return;
        patience.renew();
        yield part.value;
      }
    } catch (error) {
      if (!patience.signal.aborted) log.debug("The server has stopped writing", error);
    } finally {
      patience.rest();
      patience.end();
    }
  }

  #ask(
    { address, method = "GET", headers = {}, body, isFile, takesCookies }: HttpRequest,
    signal: AbortSignal,
  ): Promise<Response> {
    const cache = isFile ? "no-cache" : "no-store";
    const isForServer = takesCookies || new URL(address).origin === this.cookieOrigin;
    const credentials = isForServer ? "include" : "same-origin";
    const sent = { method, headers, body: body ?? null };
    return this.#fetch(new Request(address, { ...sent, cache, credentials, signal }));
  }

  /** A picture or another file as a data address; undefined when it does not come. */
  async fetchFile(
    address: string,
    timeoutMs: number,
    signal?: AbortSignal,
  ): Promise<string | undefined> {
    const patience = new Patience(timeoutMs, [signal]);
    try {
      const response = await this.#ask({ address, isFile: true }, patience.signal);
      if (!response.ok) return undefined;
      const file = await this.#receive(response, patience, (whole) => whole.blob());
      // The page of a host or of a network that stands in for the file.
      if (file.type.startsWith("text/html")) return undefined;
      return `data:${file.type};base64,${encodeBytes(new Uint8Array(await file.arrayBuffer()))}`;
    } catch (error) {
      log.debug("A file did not come", error);
      return undefined;
    } finally {
      patience.rest();
    }
  }
}
