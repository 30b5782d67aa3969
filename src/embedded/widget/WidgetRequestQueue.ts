import { isObject, type JsonObject, toObject } from "../../shared/core/json.ts";
import { firePageEvent } from "../host/events.ts";
import { redirectToLoginOnAuthError } from "../host/failures.ts";
import { getSid, makeDashboardOpenCheck } from "../host/page.ts";
import { findRefusalReason, parseAnswer, REQUEST_TIMEOUT_MS } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";

/** A request to the server's data handler, with its fields in the order in which they are sent. */
export interface HandlerRequest {
  readonly action: string;
  readonly [field: string]: unknown;
}

export interface RequestOptions {
  /** The widget stays usable during the request, and shows itself which parts are still loading. */
  readonly isQuiet?: boolean | undefined;
  /** Shows the user why the request has failed. By default, the host page does so. */
  readonly explain?: ((reason: string) => void) | undefined;
  /**
   * Whether the request only stores a display setting. Servers may answer such a request with anything, for
   * example with nothing.
   */
  readonly acceptsAnyAnswer?: boolean | undefined;
}

interface QueuedRequest extends RequestOptions {
  readonly request: HandlerRequest;
  /** Whether the dashboard in which the request was made is still open. */
  readonly isOpen: () => boolean;
  resolve(answer: JsonObject | undefined): void;
}

/**
 * Sends the requests of a widget one after the other, because each one may depend on the result of the
 * previous one.
 */
export class WidgetRequestQueue {
  readonly #address: string;
  readonly #setBusy: (isBusy: boolean) => void;
  #queue: readonly QueuedRequest[] = [];
  #isBusy = false;

  constructor(address: string, setBusy: (isBusy: boolean) => void) {
    this.#address = address;
    this.#setBusy = setBusy;
  }

  /**
   * Sends a request after the widget's earlier ones, and returns the decoded answer. If the answer is
   * undefined, the user has seen a message or opened another dashboard.
   */
  readonly sendRequest = (
    request: HandlerRequest,
    options?: RequestOptions,
  ): Promise<JsonObject | undefined> => {
    if (this.#queue.some(({ isOpen }) => !isOpen())) this.#cancelAll();
    return new Promise((resolve) => {
      this.#setQueue([
        ...this.#queue,
        { ...options, request, isOpen: makeDashboardOpenCheck(), resolve },
      ]);
      if (this.#queue.length === 1) void this.#sendNext();
    });
  };

  /** Drops the requests of the previous dashboard, which would delay those of the next one. */
  #cancelAll(): void {
    const entries = this.#queue;
    this.#setQueue([]);
    for (const { resolve } of entries) resolve(undefined);
  }

  #setQueue(queue: readonly QueuedRequest[]): void {
    this.#queue = queue;
    const isBusy = queue.some(({ isQuiet }) => !isQuiet);
    if (isBusy === this.#isBusy) return;
    this.#isBusy = isBusy;
    this.#setBusy(isBusy);
  }

  async #sendNext(): Promise<void> {
    const [head] = this.#queue;
    if (!head) return;
    const answer = head.isOpen() ? await send(this.#address, head) : undefined;
    if (head !== this.#queue[0]) return;
    this.#setQueue(this.#queue.slice(1));
    // Send the next request first, before the caller uses this answer and adds more requests.
    void this.#sendNext();
    head.resolve(head.isOpen() ? answer : undefined);
  }
}

async function send(address: string, entry: QueuedRequest): Promise<JsonObject | undefined> {
  const { request, isOpen } = entry;
  try {
    const response = await fetch(`${address}?_dc=${Date.now()}`, {
      method: "POST",
      headers: { "Content-type": "application/x-www-form-urlencoded" },
      body: encodeForm({ ...request, SID: getSid() }),
      credentials: "include",
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    const data = parseAnswer(await response.text());
    const refusal = findRefusalReason(data);
    if (response.status === 200) {
      if (entry.acceptsAnyAnswer) return toObject(data);
      if (isObject(data) && !refusal) return data;
    }
    if (!isOpen()) return undefined;
    const isLeaving = redirectToLoginOnAuthError({ response: { status: response.status } });
    // While the sign-in page is opening, no message is needed. But the user may decide to stay, so a window
    // that shows its own messages still gets the reason.
    if (!isLeaving || entry.explain) showRequestFailure(entry, refusal);
  } catch {
    showRequestFailure(entry, getResourceText("SERVER_UNABLE_TO_RESPOND"));
  }
  return undefined;
}

/** Shows the user why a request has failed, unless another dashboard has been opened since. */
function showRequestFailure(
  { isOpen, explain }: QueuedRequest,
  message = getResourceText("UNEXPECTED_UNKNOWN_ERROR"),
): void {
  if (!isOpen()) return;
  try {
    if (explain) explain(message);
    else firePageEvent("error", { msg: message });
  } catch (error) {
    // An error in the host page must not block the requests that are waiting.
    reportError(error);
  }
}

/** Encodes form fields. Lists are sent as JSON, undefined fields are left out, and null is sent as "null". */
function encodeForm(fields: Readonly<Record<string, unknown>>): string {
  return Object.entries(fields)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => {
      const text = Array.isArray(value) ? JSON.stringify(value) : String(value);
      return `${encodeURIComponent(name)}=${encodeURIComponent(text)}`;
    })
    .join("&")
    .replaceAll("%20", "+");
}
