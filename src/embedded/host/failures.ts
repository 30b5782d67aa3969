import { isObject, toList, toObject } from "../../shared/core/json.ts";
import { readText } from "../../shared/core/readers.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { firePageEvent } from "./events.ts";
import type { RequestFailure } from "./request.ts";

/** Shows messages above the whole page. */
export interface PageMessages {
  error(text: string | undefined): void;
}

declare global {
  /** The views provide this object for the page's own scripts, too. */
  var MessageBox: PageMessages;
}

/** Returns whether the failure is handled: the user has seen a message, or the sign-in page is opening. */
type FailureHandler = (failure: RequestFailure) => boolean;

const SESSION_LOST_STATUSES = [401, 444];
const TOO_LARGE_STATUS = 413;
const REFUSAL_STATUSES = [400, 409, 500, TOO_LARGE_STATUS];

/**
 * Returns a handler for failed requests. It tries `handlers` in this order, and shows a message if none of
 * them has handled the failure.
 */
export function makeFailureHandler(
  handlers: readonly FailureHandler[] = [],
  onDone?: (failure: RequestFailure) => void,
): (failure: unknown) => void {
  return (error) => {
    const failure: RequestFailure = Object(error);
    const isHandled = isCancelled(error) || handlers.some((handle) => handle(failure));
    if (!isHandled) MessageBox.error(getFailureMessage(error));
    onDone?.(failure);
  };
}

export function isSessionLost({ response }: RequestFailure): boolean {
  return response !== undefined && SESSION_LOST_STATUSES.includes(response.status);
}

export function redirectToLoginOnAuthError(failure: RequestFailure): boolean {
  const page = globalThis.RuntimeConfig;
  if (!page?.getAPIUrl || !isSessionLost(failure)) return false;
  const returnUrl = encodeURIComponent(page.getRelativePageUrl?.() ?? "");
  location.assign(`${page.getAPIUrl("Login")}?ReturnUrl=${returnUrl}`);
  return true;
}

/** Shows the reason that the server gave for refusing the request. Returns false if it gave none. */
export function showServerValidationError({ response }: RequestFailure): boolean {
  if (!response || !REFUSAL_STATUSES.includes(response.status)) return false;
  const message = findServerMessage(response);
  if (message) MessageBox.error(message);
  return Boolean(message);
}

/**
 * Returns the message for views that show failures themselves, or undefined if the view has aborted the
 * request. After a lost session, also opens the sign-in page. There is a message even if another dashboard
 * has been opened, because the user still sees the view.
 */
export function getMessageOrRedirect(failure: unknown): string | undefined {
  if (isAborted(failure)) return undefined;
  redirectToLoginOnAuthError(Object(failure));
  return getFailureMessage(failure);
}

/**
 * Makes the host page show a failure. Use this if the view is closed or can't show messages. `outcome` is an
 * optional text before the reason.
 */
export function reportFailure(failure: unknown, outcome = ""): void {
  if (isCancelled(failure) || redirectToLoginOnAuthError(Object(failure))) return;
  firePageEvent("error", { msg: `${outcome} ${getFailureMessage(failure)}`.trim() });
}

/** Returns the reason for the user: the server's own message, if it has sent one. */
export function getFailureMessage(failure: unknown): string {
  const general = getResourceText("UNEXPECTED_UNKNOWN_ERROR");
  if (failure instanceof Error) {
    // An error in this code, not a failed request. Its message is only for developers.
    reportError(failure);
    return general;
  }
  const { response, message }: RequestFailure = toObject(failure);
  const own =
    response && (findServerMessage(response) || readText(toObject(response.data).message));
  return own || message || general;
}

/**
 * Whether the view has aborted the request, or its dashboard is no longer open. The user gets no message
 * then.
 */
function isCancelled(failure: unknown): boolean {
  return isAborted(failure) || Object(failure).isOutdated === true;
}

function isAborted(failure: unknown): boolean {
  return Object(failure).name === "AbortError";
}

function findServerMessage({
  status,
  data,
}: NonNullable<RequestFailure["response"]>): string | undefined {
  if (status === TOO_LARGE_STATUS) return getResourceText("FILE_SIZE_TOO_LARGE");
  if (!isObject(data)) return undefined;
  const [first] = toList(data.validationMessages);
  return readText(isObject(first) ? first.message : data.errorMessage);
}
