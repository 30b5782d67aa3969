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

const SESSION_LOST = [401, 444];
const TOO_LARGE = 413;

export function redirectToLoginOnAuthError({ response }: RequestFailure): boolean {
  const page = globalThis.RuntimeConfig;
  if (!page?.getAPIUrl || !response || !SESSION_LOST.includes(response.status)) return false;
  const returnUrl = encodeURIComponent(page.getRelativePageUrl?.() ?? "");
  location.assign(`${page.getAPIUrl("Login")}?ReturnUrl=${returnUrl}`);
  return true;
}

/**
 * For a view that says itself what went wrong, beside what can be tried again. Who has lost the
 * session is led to the sign-in.
 */
export function settleFailure(failure: unknown): string {
  redirectToLoginOnAuthError(Object(failure));
  return describe(failure);
}

/** For work whose view is gone or says nothing itself: the page tells what went wrong, or `tell` does. */
export function reportFailure(
  failure: unknown,
  tell = (msg: string) => tellPage("error", { msg }),
): void {
  if (isGivenUp(failure) || redirectToLoginOnAuthError(Object(failure))) return;
  tell(describe(failure));
}

function describe(failure: unknown): string {
  const general = getResourceText("UNEXPECTED_UNKNOWN_ERROR");
  if (failure instanceof Error) {
    // A fault of ours, whose words are for nobody else.
    if (!isGivenUp(failure)) reportError(failure);
    return general;
  }
  const { response, message }: RequestFailure = toObject(failure);
  const own = response && (messageOf(response) || readText(toObject(response.data).message));
  return own || message || general;
}

/** By the view that had asked for it, or with its whole dashboard, which is no failure. */
function isGivenUp(failure: unknown): boolean {
  const { name, isOutdated } = Object(failure);
  return name === "AbortError" || isOutdated === true;
}

/** The server's own words, if it has any. */
function messageOf({ status, data }: NonNullable<RequestFailure["response"]>): string | undefined {
  if (status === TOO_LARGE) return getResourceText("FILE_SIZE_TOO_LARGE");
  if (!isObject(data)) return undefined;
  const [first] = toList(data.validationMessages);
  return readText(isObject(first) ? first.message : data.errorMessage);
}
