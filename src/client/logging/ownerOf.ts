import { parseJson } from "../../shared/core/json.ts";
import type { HttpExchange } from "../connection/HttpClient.ts";
import { readLoginResponse } from "../connection/session/LoginResponse.ts";
import type { Session } from "../connection/session/Session.ts";

/** Names the visit to which an answer belongs; empty for what anybody may ask. */
export function ownerOf({ request, answer }: HttpExchange, session: Session): string {
  const { body } = request;
  const isAboutSignIn =
    body instanceof URLSearchParams && body.get("resource") === "authentication";
  const givenName = isAboutSignIn ? body.get("username") : null;
  if (givenName === null) return session.visit?.name ?? "";
  // It comes before the visit that it opens, and maybe during that of somebody else.
  const response = answer.isOk ? readLoginResponse(parseJson(answer.text)) : undefined;
  return response ? session.nameOf(response, decodeURIComponent(givenName)) : "";
}
