import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  getMessageOrRedirect,
  makeFailureHandler,
  redirectToLoginOnAuthError,
  reportFailure,
  showServerValidationError,
} from "./failures.ts";
import { answerIfDashboardOpen } from "./page.ts";
import type { RequestFailure } from "./request.ts";

const shown: unknown[] = [];
const places: string[] = [];

beforeEach(() => {
  shown.length = 0;
  places.length = 0;
  vi.stubGlobal("MessageBox", { error: (text: unknown) => shown.push(text) });
  vi.stubGlobal("GlobalEvents", {
    fireEvent: (_: "error", { msg }: { msg: string }) => shown.push(msg),
  });
  vi.stubGlobal("RESOURCES", {
    FILE_SIZE_TOO_LARGE: "Too large",
    UNEXPECTED_UNKNOWN_ERROR: "Unexpected",
  });
  vi.stubGlobal("location", { assign: (place: string) => places.push(place) });
  vi.stubGlobal("RuntimeConfig", {
    getAPIUrl: (path: string) => `/server/${path}`,
    getRelativePageUrl: () => "viewer/?id=1&mode=edit",
  });
});
afterEach(() => vi.unstubAllGlobals());

const failure = (status: number, data?: unknown): RequestFailure => ({
  message: "Failed",
  response: { status, data },
});
const validationMessages = [{ message: "First" }, { message: "Second" }];

test.each([
  [failure(500, { validationMessages, errorMessage: "Other" }), "First"],
  [failure(400, { validationMessages: [], errorMessage: "Refused" }), "Refused"],
  [failure(409, { errorMessage: "" }), "Failed"],
  [failure(413, { errorMessage: "Other" }), "Too large"],
  [failure(403), "Failed"],
  [failure(404, "<html>"), "Failed"],
  [{ message: "No line" }, "No line"],
  [{}, "Unexpected"],
])("the user sees one message with the most precise reason: %j", (failure, message) => {
  reportFailure(failure);
  expect(getMessageOrRedirect(failure)).toBe(message);
  expect(shown).toEqual([message]);
  const onDone = vi.fn();
  makeFailureHandler([redirectToLoginOnAuthError, showServerValidationError], onDone)(failure);
  expect(shown).toEqual([message, message]);
  expect(onDone).toHaveBeenCalledExactlyOnceWith(failure);
  expect(places).toEqual([]);
});

test("an error in the code is reported to its developers, and the user sees a general message", () => {
  const report = vi.fn();
  vi.stubGlobal("reportError", report);
  const fault = new TypeError("x is undefined");
  reportFailure(fault);
  expect(report).toHaveBeenCalledExactlyOnceWith(fault);
  expect(shown).toEqual(["Unexpected"]);
});

test.each([401, 444])(
  "after a lost session (status %i), the user signs in and returns to the same page",
  (status) => {
    reportFailure(failure(status));
    makeFailureHandler([redirectToLoginOnAuthError, showServerValidationError])(failure(status));
    expect(shown).toEqual([]);
    const place = "/server/Login?ReturnUrl=viewer%2F%3Fid%3D1%26mode%3Dedit";
    expect(places).toEqual([place, place]);
  },
);

test("a failure about a dashboard that is no longer open is shown only in a dialog that is still open", async () => {
  let sid = "7";
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => sid });
  const refused = Promise.reject(failure(444, { errorMessage: "Refused" }));
  const pendingAnswer = answerIfDashboardOpen(refused, sid);
  sid = "8";
  const outdated = await pendingAnswer.catch((failure) => failure);
  reportFailure(outdated);
  makeFailureHandler([redirectToLoginOnAuthError, showServerValidationError])(outdated);
  expect([shown, places]).toEqual([[], []]);
  expect(getMessageOrRedirect(outdated)).toBe("Refused");
  expect(places).toHaveLength(1);
  expect(getMessageOrRedirect(new DOMException("", "AbortError"))).toBeUndefined();
});

test("after a lost session, a dialog also shows the server's reason, because the user may stay", () => {
  const errorMessage = "The session has expired.";
  expect(getMessageOrRedirect(failure(401, { errorMessage }))).toBe(errorMessage);
  expect(places).toHaveLength(1);
});
