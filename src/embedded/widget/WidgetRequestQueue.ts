import { isObject, type JsonObject, toObject } from "../../shared/core/json.ts";
import { tellPage } from "../host/events.ts";
import { redirectToLoginOnAuthError } from "../host/failures.ts";
import { getSid, watchDashboard } from "../host/page.ts";
import { findRefusal, LONGEST_WORK_MS, readAnswer } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";

/** One action of the data handler with its fields, in the order in which they are sent. */
export interface HandlerRequest {
  readonly action: string;
  readonly [field: string]: unknown;
}

export interface RequestOptions {
  /** The widget can be used meanwhile, and tells itself what is still to come. */
  readonly isQuiet?: boolean | undefined;
  /** Tells the user in place of the page why nothing came of it. */
  readonly explain?: ((reason: string) => void) | undefined;
}

interface Entry extends RequestOptions {
  readonly request: HandlerRequest;
  /** Whether the dashboard is still there that was open then. */
  readonly isOpen: () => boolean;
  settle(answer: JsonObject | undefined): void;
}

/** Sends what a widget asks for one by one, as each request builds on those before. */
export class WidgetRequestQueue {
  readonly #address: string;
  readonly #setBusy: (isBusy: boolean) => void;
  #entries: readonly Entry[] = [];
  #isBusy = false;

  constructor(address: string, setBusy: (isBusy: boolean) => void) {
    this.#address = address;
    this.#setBusy = setBusy;
  }

  /** Gives the decoded answer. Without one the user has been told, or has opened another dashboard. */
  addRequestToQueue(
    request: HandlerRequest,
    options?: RequestOptions,
  ): Promise<JsonObject | undefined> {
    if (this.#entries.some(({ isOpen }) => !isOpen())) this.#giveUp();
    return new Promise((settle) => {
      this.#keep([...this.#entries, { ...options, request, isOpen: watchDashboard(), settle }]);
      if (this.#entries.length === 1) void this.#sendHead();
    });
  }

  /** What the last dashboard still waits for would hold up the next one. */
  #giveUp(): void {
    const entries = this.#entries;
    this.#keep([]);
    for (const { settle } of entries) settle(undefined);
  }

  #keep(entries: readonly Entry[]): void {
    this.#entries = entries;
    const isBusy = entries.some(({ isQuiet }) => !isQuiet);
    if (isBusy === this.#isBusy) return;
    this.#isBusy = isBusy;
    this.#setBusy(isBusy);
  }

  async #sendHead(): Promise<void> {
    const [head] = this.#entries;
    if (!head) return;
    const answer = head.isOpen() ? await send(this.#address, head) : undefined;
    if (head !== this.#entries[0]) return;
    this.#keep(this.#entries.slice(1));
    // The next one is on its way before the answer leads to further ones.
    void this.#sendHead();
    head.settle(head.isOpen() ? answer : undefined);
  }
}

async function send(address: string, entry: Entry): Promise<JsonObject | undefined> {
  const { request, isOpen } = entry;
  try {
    const response = await fetch(`${address}?_dc=${Date.now()}`, {
      method: "POST",
      headers: { "Content-type": "application/x-www-form-urlencoded" },
      body: encodeForm({ ...request, SID: getSid() }),
      credentials: "include",
      signal: AbortSignal.timeout(LONGEST_WORK_MS),
    });
    const data = readAnswer(await response.text());
    const refusal = findRefusal(data);
    if (response.status === 200) {
      if (isNote(request)) return toObject(data);
      if (isObject(data) && !refusal) return data;
    }
    if (!isOpen()) return undefined;
    const isLeaving = redirectToLoginOnAuthError({ response: { status: response.status } });
    // Who stays on the page all the same reads why in the window that has asked.
    if (!isLeaving || entry.explain) tell(entry, refusal);
  } catch {
    tell(entry, getResourceText("SERVER_UNABLE_TO_RESPOND"));
  }
  return undefined;
}

/** How the grid stands on the user's screen. The server only keeps it, and may answer anything. */
function isNote({ action, pathsToUpdateTrackingOn }: HandlerRequest): boolean {
  const isWidth = action === "userColumnResized" || action === "resetUserColumnSize";
  return isWidth || pathsToUpdateTrackingOn !== undefined;
}

/** Whoever has opened another dashboard since has no use for it. */
function tell(
  { isOpen, explain }: Entry,
  message = getResourceText("UNEXPECTED_UNKNOWN_ERROR"),
): void {
  if (!isOpen()) return;
  try {
    if (explain) explain(message);
    else tellPage("error", { msg: message });
  } catch (error) {
    // A fault of the page must not hold up what waits behind.
    reportError(error);
  }
}

/** Lists go as JSON. A field without a value is left out, and null says that there is none. */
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
