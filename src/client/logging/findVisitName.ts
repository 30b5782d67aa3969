import { parseJson } from "../../shared/core/json.ts";
import type { HttpExchange } from "../connection/HttpClient.ts";
import { readLoginResponse } from "../connection/session/LoginResponse.ts";
import type { Session } from "../connection/session/Session.ts";

/** Returns the name of the visit to which a request belongs. Empty if it belongs to no user. */
export function findVisitName({ request, answer }: HttpExchange, session: Session): string {
  const { body } = request;
  const isAboutSignIn =
    body instanceof URLSearchParams && body.get("resource") === "authentication";
  const givenName = isAboutSignIn ? body.get("username") : null;
  if (givenName === null) return session.visit?.name ?? "";
  // At a sign-in, read the name from the answer, because `session.visit` may still be that of the previous
  // user.
  const response = answer.isOk ? readLoginResponse(parseJson(answer.text)) : undefined;
  return response ? session.visitNameOf(response, decodeURIComponent(givenName)) : "";
}
