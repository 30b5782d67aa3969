import { type JsonObject, parseJson, toObject } from "../../shared/core/json.ts";
import { readText, readWord } from "../../shared/core/readers.ts";
import { getResourceText } from "../text/pageTexts.ts";

/** Why a request has failed. Its fields are there as far as they are known. */
export interface RequestFailure {
  /** For the user, where the server has no words of its own. */
  readonly message?: string | undefined;
  /** Absent when no answer came. */
  readonly response?: { readonly status: number; readonly data?: unknown } | undefined;
  /** The server has answered, and says why it has done nothing. */
  readonly isRefusal?: boolean;
  /** Another attempt would end alike. */
  readonly isFinal?: boolean;
  /** It was about a dashboard that isn't open any more. */
  readonly isOutdated?: boolean;
}

/** The server works on a request for as long as this at most. */
export const LONGEST_WORK_MS = 240_000;

interface RequestOptions {
  readonly method?: "GET" | "POST" | "DELETE";
  /** A form is sent as such, anything else as JSON. */
  readonly body?: FormData | object;
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal | undefined;
  /** It goes on when its user leaves the page. Few and short ones can. */
  readonly keepalive?: boolean;
  /** For whoever wants to know more than what it holds. It can be read there once more. */
  readonly onResponse?: (response: Response) => void;
}

/** What the server's API is told with each request. */
export function buildApiHeaders(extra: Readonly<Record<string, string>> = {}) {
  const headers: Record<string, string> = { "api-version": "1.0", ...extra };
  const instanceId = globalThis.RuntimeConfig?.getInitData?.()?.get?.("instanceId");
  if (instanceId != null) headers.InstanceID = String(instanceId);
  return headers;
}

/** The full address of a path at the server, of which each part may hold anything. */
export function addressOf(...path: readonly (string | number)[]): string {
  const whole = path.map((part) => encodeURIComponent(part)).join("/");
  return globalThis.RuntimeConfig?.getAPIUrl?.(whole) ?? whole;
}

/** Gives the decoded answer, null for an empty one. Rejects with a `RequestFailure`. */
export async function request(address: string, options: RequestOptions = {}): Promise<unknown> {
  const { method = "GET", body, headers, signal, keepalive = false, onResponse } = options;
  // A form's type names its boundary, which only the browser knows.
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
    // Some hosts have browsers keep all that comes from them for a while.
    cache: "no-store",
    // A cookie tells who asks, on a page of another origin too.
    credentials: "include",
  }).catch(failWith);
  onResponse?.(response.clone());
  const data = readAnswer(await response.text().catch(failWith));
  if (response.ok) {
    const refusal = findRefusal(data);
    if (refusal) return refuse(refusal);
    if (data !== undefined) return data;
  }
  const failure: RequestFailure = {
    message: getResourceText("UNEXPECTED_UNKNOWN_ERROR"),
    response: { status: response.status, data },
  };
  throw failure;
}

/** The same for fields. The server refuses in answers that look like a success, too. */
export async function requestFields(
  address: string,
  options?: RequestOptions,
): Promise<JsonObject> {
  const answer = toObject(await request(address, options));
  const message = readWord(answer.message);
  return message ? refuse(message) : answer;
}

/** Why the server has done nothing, in what comes as a success. */
export function findRefusal(answer: unknown): string | undefined {
  const { errorMessage, message, ...others } = toObject(answer);
  // Widgets may tell what is wrong with their figures.
  const hasContent = Object.values(others).some((value) => value != null && value !== false);
  return hasContent ? undefined : readText(errorMessage) || readText(message) || undefined;
}

/** For an answer that comes as a success, but says why nothing was done. */
export function refuse(message: string | undefined): never {
  const failure: RequestFailure = { message, isRefusal: true };
  throw failure;
}

/** The line has failed, if the caller has not given the request up. */
function failWith(cause: unknown): never {
  if (cause instanceof DOMException && cause.name === "AbortError") throw cause;
  const failure: RequestFailure = { message: getResourceText("SERVER_UNABLE_TO_RESPOND") };
  throw failure;
}

/** No word of the server has come, and it may answer in a moment: the line is lost, or a proxy has spoken. */
export function isPassing(failure: unknown): boolean {
  if (failure instanceof Error) return false;
  const { isRefusal, response }: RequestFailure = Object(failure);
  return !isRefusal && (!response || response.status === 200 || response.status > 500);
}

/** Null for an empty answer; undefined for what is no JSON, such as the page of a hotspot. */
export function readAnswer(text: string): unknown {
  return text === "" ? null : parseJson(text);
}
