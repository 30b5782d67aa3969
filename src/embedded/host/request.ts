import { type JsonObject, parseJson, toObject } from "../../shared/core/json.ts";
import { readText, readTextOrNumber } from "../../shared/core/readers.ts";
import { getResourceText } from "../text/pageTexts.ts";

/** Why a request has failed. */
export interface RequestFailure {
  /** Shown to the user if the server sent no message of its own. */
  readonly message?: string | undefined;
  /** Missing if no answer arrived. */
  readonly response?: { readonly status: number; readonly data?: unknown } | undefined;
  /** The server has refused the request, and changed nothing. */
  readonly isRefusal?: boolean;
  /** Repeating the request would fail in the same way. */
  readonly isFinal?: boolean;
  /** The request was about a dashboard that is no longer open. */
  readonly isOutdated?: boolean;
}

/** The longest time that the server works on a request. */
export const REQUEST_TIMEOUT_MS = 240_000;

interface RequestOptions {
  readonly method?: "GET" | "POST" | "DELETE";
  /** `FormData` is sent as a form, anything else as JSON. */
  readonly body?: FormData | object;
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal | undefined;
  /**
   * The request continues when the user leaves the page. Browsers allow this only for a few short requests.
   */
  readonly keepalive?: boolean;
  /** Called with a copy of the response, for callers that need more than its content. */
  readonly onResponse?: (response: Response) => void;
}

/** Returns the headers that the server's API expects with each request. */
export function buildApiHeaders(extra: Readonly<Record<string, string>> = {}) {
  const headers: Record<string, string> = { "api-version": "1.0", ...extra };
  const instanceId = globalThis.RuntimeConfig?.getInitData?.()?.get?.("instanceId");
  if (instanceId != null) headers.InstanceID = String(instanceId);
  return headers;
}

/**
 * Returns the full address for a path at the server. Encodes each part, so the parts may contain any
 * characters.
 */
export function buildServerAddress(...path: readonly (string | number)[]): string {
  const encodedPath = path.map((part) => encodeURIComponent(part)).join("/");
  return globalThis.RuntimeConfig?.getAPIUrl?.(encodedPath) ?? encodedPath;
}

/** Returns the decoded answer, or null if it is empty. Rejects with a `RequestFailure`. */
export async function request(address: string, options: RequestOptions = {}): Promise<unknown> {
  const { method = "GET", body, headers, signal, keepalive = false, onResponse } = options;
  // Don't set the content type of a form: the browser adds the boundary between the parts.
  const isForm = body instanceof FormData;
  const response = await fetch(address, {
    method,
    headers: buildApiHeaders({
      ...(!isForm && { "Content-Type": "application/json" }),
      ...headers,
    }),
    body: isForm ? body : (JSON.stringify(body) ?? null),
    signal: signal ?? null,
    keepalive,
    // Some servers let browsers cache all their responses for a while.
    cache: "no-store",
    // The cookie identifies the user, even if the page has another origin than the server.
    credentials: "include",
  }).catch(throwConnectionFailure);
  onResponse?.(response.clone());
  const data = parseAnswer(await response.text().catch(throwConnectionFailure));
  if (response.ok) {
    const refusal = findRefusalReason(data);
    if (refusal) return throwRefusal(refusal);
    if (data !== undefined) return data;
  }
  const failure: RequestFailure = {
    message: getResourceText("UNEXPECTED_UNKNOWN_ERROR"),
    response: { status: response.status, data },
  };
  throw failure;
}

/**
 * Like `request`, for answers that are objects. Any `message` in such an answer is a refusal, even with a
 * success status.
 */
export async function requestObject(
  address: string,
  options?: RequestOptions,
): Promise<JsonObject> {
  const answer = toObject(await request(address, options));
  const message = readTextOrNumber(answer.message);
  return message ? throwRefusal(message) : answer;
}

/** Returns the reason if an answer with a success status is in fact a refusal. */
export function findRefusalReason(answer: unknown): string | undefined {
  const { errorMessage, message, ...others } = toObject(answer);
  // If the answer also has content, the message is not a refusal. It belongs to this content, for example to
  // a widget's figures.
  const hasContent = Object.values(others).some((value) => value != null && value !== false);
  return hasContent ? undefined : readText(errorMessage) || readText(message) || undefined;
}

/** Throws a refusal that the server sent with a success status. */
export function throwRefusal(message: string | undefined): never {
  const failure: RequestFailure = { message, isRefusal: true };
  throw failure;
}

/**
 * Throws a `RequestFailure`, because an error of `fetch` means that there was no answer. If the caller has
 * aborted the request, the error itself is thrown again.
 */
function throwConnectionFailure(cause: unknown): never {
  if (cause instanceof DOMException && cause.name === "AbortError") throw cause;
  const failure: RequestFailure = { message: getResourceText("SERVER_UNABLE_TO_RESPOND") };
  throw failure;
}

/**
 * Whether the same request may succeed in a moment: the connection is lost, or only a proxy has answered, not
 * the dashboard server.
 */
export function isTemporaryFailure(failure: unknown): boolean {
  if (failure instanceof Error) return false;
  const { isRefusal, response }: RequestFailure = Object(failure);
  return !isRefusal && (!response || response.status === 200 || response.status > 500);
}

/**
 * Returns null for an empty answer, and undefined if it isn't JSON, such as the sign-in page of a public
 * Wi-Fi.
 */
export function parseAnswer(text: string): unknown {
  return text === "" ? null : parseJson(text);
}
