import { isObject, toList, toObject } from "../../shared/core/json.ts";
import { readText } from "../../shared/core/readers.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { tellPage } from "./events.ts";
import type { RequestFailure } from "./request.ts";

/** Shows messages over the page. */
export interface PageMessages {
  error(text: string | undefined): void;
}

declare global {
  /** The views' bundle brings it along. */
  var MessageBox: PageMessages;
}

/** Says whether it has dealt with a failure: told the user, or left the page. */
type FailureHandler = (failure: RequestFailure) => boolean;

const SESSION_LOST = [401, 444];
const TOO_LARGE = 413;
const REFUSED = [400, 409, 500, TOO_LARGE];

/** The way out of a failed request. The first handler that can deals with it, else it is told. */
export function handleRequestError(
  handlers: readonly FailureHandler[] = [],
  onDone?: (failure: RequestFailure) => void,
): (failure: unknown) => void {
  return (given) => {
    const failure: RequestFailure = Object(given);
    const isHandled = isGivenUp(given) || handlers.some((handle) => handle(failure));
    if (!isHandled) MessageBox.error(describeFailure(given));
    onDone?.(failure);
  };
}

/** Its user has to sign in again. */
export function isSessionLost({ response }: RequestFailure): boolean {
  return response !== undefined && SESSION_LOST.includes(response.status);
}

export function redirectToLoginOnAuthError(failure: RequestFailure): boolean {
  const page = globalThis.RuntimeConfig;
  if (!page?.getAPIUrl || !isSessionLost(failure)) return false;
  const returnUrl = encodeURIComponent(page.getRelativePageUrl?.() ?? "");
  location.assign(`${page.getAPIUrl("Login")}?ReturnUrl=${returnUrl}`);
  return true;
}

/** The server knows best what it did not like. */
export function showServerValidationError({ response }: RequestFailure): boolean {
  if (!response || !REFUSED.includes(response.status)) return false;
  const message = messageOf(response);
  if (message) MessageBox.error(message);
  return Boolean(message);
}

/**
 * For a view that says itself what went wrong, beside what can be tried again. Who has lost the
 * session is led to the sign-in. Whoever stands before it has to know, also where the page has opened
 * another dashboard behind it. What the view has given up needs no words.
 */
export function settleFailure(failure: unknown): string | undefined {
  if (isAborted(failure)) return undefined;
  redirectToLoginOnAuthError(Object(failure));
  return describeFailure(failure);
}

/**
 * For work whose view is gone or says nothing itself: the page tells what went wrong, after what has come
 * of it.
 */
export function reportFailure(failure: unknown, outcome = ""): void {
  if (isGivenUp(failure) || redirectToLoginOnAuthError(Object(failure))) return;
  tellPage("error", { msg: `${outcome} ${describeFailure(failure)}`.trim() });
}

/** Why it has failed, in the server's own words if it has any. */
export function describeFailure(failure: unknown): string {
  const general = getResourceText("UNEXPECTED_UNKNOWN_ERROR");
  if (failure instanceof Error) {
    // A fault of ours, whose words are for nobody else.
    reportError(failure);
    return general;
  }
  const { response, message }: RequestFailure = toObject(failure);
  const own = response && (messageOf(response) || readText(toObject(response.data).message));
  return own || message || general;
}

/** By the view that had asked for it, or with its whole dashboard, which is no failure. */
function isGivenUp(failure: unknown): boolean {
  return isAborted(failure) || Object(failure).isOutdated === true;
}

function isAborted(failure: unknown): boolean {
  return Object(failure).name === "AbortError";
}

/** The server's own words, if it has any. */
function messageOf({ status, data }: NonNullable<RequestFailure["response"]>): string | undefined {
  if (status === TOO_LARGE) return getResourceText("FILE_SIZE_TOO_LARGE");
  if (!isObject(data)) return undefined;
  const [first] = toList(data.validationMessages);
  return readText(isObject(first) ? first.message : data.errorMessage);
}
