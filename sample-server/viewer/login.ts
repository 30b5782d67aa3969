import { DATA_SET } from "../dataSets.ts";
import { escapeHtml, showPage, writeSignInForm } from "../pages.ts";
import type { Call, PublicRoutes } from "../routing.ts";
import type { ServerState, Session } from "../ServerState.ts";

/** The web viewer has its own sign-in. It sends its session as a cookie. */
export const login: PublicRoutes = {
  "viewer/login": (call) => (call.request.method === "POST" ? signIn(call) : askForName(call)),
  "viewer/logout": signOut,
};

const COOKIE = "orvane-viewer";

/** Finds the session by the header `instanceId`, which some requests contain, or by the cookie. */
export function findSession({ request, state }: Pick<Call, "request" | "state">) {
  const { instanceid, cookie = "" } = request.headers;
  return findIn(state, instanceid) ?? findIn(state, readCookie(cookie));
}

function findIn(state: ServerState, instanceId = ""): Session | undefined {
  return state.sessions.get(instanceId);
}

function readCookie(cookies: string): string | undefined {
  const own = cookies.split(/; */).find((cookie) => cookie.startsWith(`${COOKIE}=`));
  return own?.slice(COOKIE.length + 1);
}

/** The indexes of the data sets that the web viewer can show. */
const OFFERED = [DATA_SET.standard, DATA_SET.strict];

function askForName({ base, state, fields }: Call, refusal = ""): Response {
  const options = OFFERED.map((index) => {
    const isChosen = String(index) === fields.dataSet ? " selected" : "";
    const name = escapeHtml(state.dataSets[index]?.name ?? "");
    return `<option value="${index}"${isChosen}>${name}</option>`;
  });
  const choice = `<label>Data set <select name="dataSet">${options.join("")}</select></label>`;
  return showPage(
    "Sign in",
    `<h1>Sign in</h1>
<p class="lead">Dashboards for large screens. The sample user is <b>demo</b> with the password
<b>demo</b>.</p>
${writeSignInForm(refusal, "demo", choice)}
<nav><a href="${new URL(base).origin}/">Go to the app for phones and tablets</a></nav>`,
    refusal ? 401 : 200,
  );
}

function signIn(call: Call): Response {
  const { state, fields, base } = call;
  const dataSet = state.dataSets[Number(fields.dataSet ?? DATA_SET.standard)];
  const user = dataSet?.users.find(({ name }) => name === fields.person);
  if (!dataSet || !user || user.password !== fields.secret) {
    return askForName(call, "Wrong name or password.");
  }
  const { instanceId } = state.startSession(dataSet, user);
  return leadTo(findReturn(base, fields.ReturnUrl), instanceId);
}

function signOut({ state, request, base }: Call): Response {
  state.sessions.delete(readCookie(request.headers.cookie ?? "") ?? "");
  return leadTo(`${base}/viewer/Login`, "");
}

function leadTo(location: string, instanceId: string): Response {
  const rules = `Path=/server/viewer; HttpOnly; SameSite=Lax${instanceId ? "" : "; Max-Age=0"}`;
  const headers = { location, "set-cookie": `${COOKIE}=${instanceId}; ${rules}` };
  return new Response(null, { status: 303, headers });
}

/**
 * Returns the page from which the user came, if it belongs to the web viewer. Others are ignored, because a
 * link could use them to lead users to a malicious site.
 */
function findReturn(base: string, returnUrl = ""): string {
  const start = `${base}/viewer/`;
  const wanted = URL.canParse(returnUrl, start) ? new URL(returnUrl, start).href : start;
  return wanted.startsWith(start) ? wanted : start;
}
