import { DATA_SET } from "../dataSets.ts";
import { escapeHtml, makePageResponse, makeSignInForm } from "../pages.ts";
import type { Call, PublicRoutes } from "../routing.ts";
import type { ServerState, Session } from "../ServerState.ts";

/** The web viewer has its own sign-in. It sends its session as a cookie. */
export const loginRoutes: PublicRoutes = {
  "viewer/login": (call) => (call.request.method === "POST" ? signIn(call) : showLoginPage(call)),
  "viewer/logout": signOut,
};

const COOKIE_NAME = "orvane-viewer";

/** Finds the session by the header `instanceId`, which some requests contain, or by the cookie. */
export function findSession({ request, state }: Pick<Call, "request" | "state">) {
  const { instanceid, cookie = "" } = request.headers;
  return getSession(state, instanceid) ?? getSession(state, readCookie(cookie));
}

function getSession(state: ServerState, instanceId = ""): Session | undefined {
  return state.sessions.get(instanceId);
}

function readCookie(cookies: string): string | undefined {
  const sessionCookie = cookies.split(/; */).find((cookie) => cookie.startsWith(`${COOKIE_NAME}=`));
  return sessionCookie?.slice(COOKIE_NAME.length + 1);
}

/** The indexes of the data sets that the web viewer can show. */
const OFFERED_DATA_SETS = [DATA_SET.standard, DATA_SET.strict];

function showLoginPage({ baseUrl, state, fields }: Call, errorMessage = ""): Response {
  const options = OFFERED_DATA_SETS.map((index) => {
    const isChosen = String(index) === fields.dataSet ? " selected" : "";
    const name = escapeHtml(state.dataSets[index]?.name ?? "");
    return `<option value="${index}"${isChosen}>${name}</option>`;
  });
  const choice = `<label>Data set <select name="dataSet">${options.join("")}</select></label>`;
  return makePageResponse(
    "Sign in",
    `<h1>Sign in</h1>
<p class="lead">Dashboards for large screens. The sample user is <b>demo</b> with the password
<b>demo</b>.</p>
${makeSignInForm(errorMessage, "demo", choice)}
<nav><a href="${new URL(baseUrl).origin}/">Go to the app for phones and tablets</a></nav>`,
    errorMessage ? 401 : 200,
  );
}

function signIn(call: Call): Response {
  const { state, fields, baseUrl } = call;
  const dataSet = state.dataSets[Number(fields.dataSet ?? DATA_SET.standard)];
  const user = dataSet?.users.find(({ name }) => name === fields.person);
  if (!dataSet || !user || user.password !== fields.secret) {
    return showLoginPage(call, "Wrong name or password.");
  }
  const { instanceId } = state.startSession(dataSet, user);
  return redirectWithSession(findReturnAddress(baseUrl, fields.ReturnUrl), instanceId);
}

function signOut({ state, request, baseUrl }: Call): Response {
  state.sessions.delete(readCookie(request.headers.cookie ?? "") ?? "");
  return redirectWithSession(`${baseUrl}/viewer/Login`, "");
}

function redirectWithSession(location: string, instanceId: string): Response {
  const rules = `Path=/server/viewer; HttpOnly; SameSite=Lax${instanceId ? "" : "; Max-Age=0"}`;
  const headers = { location, "set-cookie": `${COOKIE_NAME}=${instanceId}; ${rules}` };
  return new Response(null, { status: 303, headers });
}

/**
 * Returns the page from which the user came, if it belongs to the web viewer. Others are ignored, because a
 * link could use them to lead users to a malicious site.
 */
function findReturnAddress(baseUrl: string, returnUrl = ""): string {
  const viewerUrl = `${baseUrl}/viewer/`;
  const requestedUrl = URL.canParse(returnUrl, viewerUrl)
    ? new URL(returnUrl, viewerUrl).href
    : viewerUrl;
  return requestedUrl.startsWith(viewerUrl) ? requestedUrl : viewerUrl;
}
