import { escapeHtml, showPage, writeSignInForm } from "../pages.ts";
import type { Call, PublicRoutes } from "../routing.ts";

/** The company's identity service, which signs people in to data sets with single sign-on. */
export const identity: PublicRoutes = {
  "identity/sign-in": (call) => (call.request.method === "POST" ? signIn(call) : askForName(call)),
};

function askForName({ fields }: Call, refusal = ""): Response {
  const wayOut = fields.logout ?? "";
  return showPage(
    "Sign in",
    `<h1>Sign in</h1>
<p class="lead">This page stands in for your company's own sign-in page. The sample user is
<b>demo</b> with the password <b>demo</b>.</p>
${writeSignInForm(refusal)}
${isPage(wayOut) ? `<nav><a href="${escapeHtml(wayOut)}">Cancel</a></nav>` : ""}`,
    refusal ? 401 : 200,
  );
}

/** Sends the user back to the client with a password that works once. */
function signIn(call: Call): Response {
  const { state, fields, base } = call;
  const dataSet = state.dataSets.find(({ id }) => id === fields.dataSet);
  const user = dataSet?.users.find(({ name }) => name === fields.person);
  if (!user || user.password !== fields.secret) return askForName(call, "Wrong name or password.");

  if (!isPage(fields.returnTo ?? "")) {
    return showPage("Sign in", "<h1>The app gave no address to return to</h1>", 400);
  }
  const returnTo = new URL(fields.returnTo ?? "");
  const oneTimePassword = crypto.randomUUID();
  const federatedId = `${user.name}@${new URL(base).hostname}`;
  state.tickets.set(oneTimePassword, { federatedId, request: fields.request ?? "" });
  returnTo.searchParams.set("username", user.name);
  returnTo.searchParams.set("otp", oneTimePassword);
  returnTo.searchParams.set("federatedId", federatedId);
  returnTo.searchParams.set("issuerBaseUrl", `${base}/identity`);
  return new Response(null, { status: 303, headers: { location: returnTo.href } });
}

function isPage(address: string): boolean {
  return /^https?:/i.test(address) && URL.canParse(address);
}
