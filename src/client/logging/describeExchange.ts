import { parseJson, toObject } from "../../shared/core/json.ts";
import type { HttpExchange } from "../connection/HttpClient.ts";
import { isSecretField, redactLinkSecrets } from "./secrets.ts";

/** Describes a request and its answer, without their secrets. */
export function describeExchange({ request, answer }: HttpExchange): readonly string[] {
  const { body } = request;
  const hasFields = body instanceof URLSearchParams || body instanceof FormData;
  const sent = hasFields ? [...body] : [];
  const fields = sent.map(([name, value]): [name: string, text: string] => [
    name,
    typeof value === "string" ? value : value.name,
  ]);
  // Don't log the name of a refused sign-in: the user may have typed the password in its field.
  const isLogged = (name: string) => !isSecretField(name) && (answer.isOk || name !== "username");
  const params = Object.fromEntries(fields.filter(([name]) => isLogged(name)));
  const head = `Request was successful: ${answer.isOk}
Response Status: ${answer.status}
Params: ${redactLinkSecrets(JSON.stringify(params))}
Response Text: `;
  // A search for locations reveals where the user was, and so do the distances in its answer.
  if (params.resource === "location") return removeExchangeContent([head]);
  return [head, redactLinkSecrets(removeSecrets(answer.text, params)), "\n"];
}

/** These fields name the kind of the request. They contain nothing that a user has typed. */
const KIND_FIELDS = ["resource", "action", "infoType"];

/**
 * Removes everything from a logged request except its kind and its status, because another user may send the
 * log.
 */
export function removeExchangeContent([head = ""]: readonly string[]): readonly string[] {
  const publicHead = head.replace(/(?<=\nParams: )[^\n]*/, (params) =>
    JSON.stringify(toObject(parseJson(params)), KIND_FIELDS),
  );
  return [publicHead, "\n"];
}

function removeSecrets(text: string, params: { readonly [name: string]: string }): string {
  // When a user shares something, the answer contains a key that opens it. This key must not be in the log.
  const isShare = params.action === "share";
  const mayHoldSecrets =
    isShare || params.resource === "authentication" || text.includes('"instanceId"');
  if (!mayHoldSecrets) return text;
  try {
    return JSON.stringify(JSON.parse(text), (name, value: unknown) =>
      isSecretField(name) || (isShare && name === "message") ? undefined : value,
    );
  } catch {
    return text.includes("instanceId") ? "{unreadable}" : text;
  }
}
