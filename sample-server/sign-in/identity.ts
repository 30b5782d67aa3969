import { showPage, writeSignInForm } from "../pages.ts";
import type { Call, PublicRoutes } from "../routing.ts";

/** The company's identity service, which signs people in to data sets with single sign-on. */
export const identity: PublicRoutes = {
  "identity/sign-in": (call) => (call.request.method === "POST" ? signIn(call) : askForName()),
};

function askForName(refusal = ""): Response {
  return showPage(
    "Sign in",
    `<h1>Sign in</h1>
<p class="lead">This page stands in for your company's own sign-in page. The sample user is
<b>demo</b> with the password <b>demo</b>.</p>
${writeSignInForm(refusal)}`,
    refusal ? 401 : 200,
  );
}

/** Sends the user back to the client with a password that works once. */
function signIn({ state, fields, base }: Call): Response {
  const dataSet = state.dataSets.find(({ id }) => id === fields.dataSet);
  const user = dataSet?.users.find(({ name }) => name === fields.person);
  if (!user || user.password !== fields.secret) return askForName("Wrong name or password.");

  if (!/^https?:/i.test(fields.returnTo ?? "") || !URL.canParse(fields.returnTo ?? "")) {
    return showPage("Sign in", "<h1>The app gave no address to return to</h1>", 400);
  }
  const returnTo = new URL(fields.returnTo ?? "");
  const oneTimePassword = crypto.randomUUID();
  const federatedId = `${user.name}@${new URL(base).hostname}`;
  state.oneTimePasswords.set(oneTimePassword, federatedId);
  returnTo.searchParams.set("username", user.name);
  returnTo.searchParams.set("otp", oneTimePassword);
  returnTo.searchParams.set("federatedId", federatedId);
  returnTo.searchParams.set("issuerBaseUrl", `${base}/identity`);
  return new Response(null, { status: 303, headers: { location: returnTo.href } });
}
