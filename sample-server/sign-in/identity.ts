import { escapeHtml, makePageResponse, makeSignInForm } from "../pages.ts";
import type { Call, PublicRoutes } from "../routing.ts";

/** The company's identity service, which signs people in to data sets with single sign-on. */
export const identityRoutes: PublicRoutes = {
  "identity/sign-in": (call) =>
    call.request.method === "POST" ? signIn(call) : showSignInPage(call),
};

function showSignInPage({ fields }: Call, errorMessage = ""): Response {
  const cancelUrl = fields.logout ?? "";
  return makePageResponse(
    "Sign in",
    `<h1>Sign in</h1>
<p class="lead">This page stands in for your company's own sign-in page. The sample user is
<b>demo</b> with the password <b>demo</b>.</p>
${makeSignInForm(errorMessage)}
${isWebAddress(cancelUrl) ? `<nav><a href="${escapeHtml(cancelUrl)}">Cancel</a></nav>` : ""}`,
    errorMessage ? 401 : 200,
  );
}

/** Sends the user back to the client with a password that works once. */
function signIn(call: Call): Response {
  const { state, fields, baseUrl } = call;
  const dataSet = state.dataSets.find(({ id }) => id === fields.dataSet);
  const user = dataSet?.users.find(({ name }) => name === fields.person);
  if (!user || user.password !== fields.secret)
    return showSignInPage(call, "Wrong name or password.");

  if (!isWebAddress(fields.returnTo ?? "")) {
    return makePageResponse("Sign in", "<h1>The app gave no address to return to</h1>", 400);
  }
  const returnTo = new URL(fields.returnTo ?? "");
  const oneTimePassword = crypto.randomUUID();
  const federatedId = `${user.name}@${new URL(baseUrl).hostname}`;
  state.tickets.set(oneTimePassword, { federatedId, signInId: fields.request ?? "" });
  returnTo.searchParams.set("username", user.name);
  returnTo.searchParams.set("otp", oneTimePassword);
  returnTo.searchParams.set("federatedId", federatedId);
  returnTo.searchParams.set("issuerBaseUrl", `${baseUrl}/identity`);
  return new Response(null, { status: 303, headers: { location: returnTo.href } });
}

function isWebAddress(address: string): boolean {
  return /^https?:/i.test(address) && URL.canParse(address);
}
