import { isObject, type JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { Draft } from "./Draft.ts";
import { type Items, readItems } from "./items.ts";

/**
 * Sends what was written about a dashboard or a member, which the fields name. Gives what the server
 * says of it; undefined after a failure, of which the user then knows.
 */
export async function sendDraft(
  app: App,
  about: RequestFields,
  draft: Draft,
): Promise<JsonObject | undefined> {
  const { connection, dashboards, messages, texts } = app;
  const file = draft.kind === "photo" ? draft.photo : undefined;
  if (draft.kind === "photo" && !file) {
    void messages.alert("", texts.UNEXPECTED_UNKNOWN_ERROR);
    return undefined;
  }
  const fields = { resource: "kman", infoType: "update", ...about, ...draft.fields };
  // With a file goes only what describes it: the server takes it in without the open dashboard.
  const answer = file
    ? await connection.requestData(fields, { file, mask: texts.UPLOADING_PROGRESS })
    : await dashboards.ask(fields, { isStatusEnough: draft.kind === "description" });
  const refusal = findRefusal(answer);
  if (refusal !== undefined) {
    void messages.alert("", refusal || texts.UNEXPECTED_UNKNOWN_ERROR);
    return undefined;
  }
  return answer.ok ? unwrap(answer.data) : undefined;
}

/** Puts what was sent at the end of its list. What the server does not repeat is as it was sent. */
export function addSent(items: Items, draft: Draft, answer: JsonObject, baseUrl: string): Items {
  const { kind, link: name, text, title } = draft;
  const added = readItems(
    kind === "comment"
      ? { resources: [], comments: [{ text, ...answer }] }
      : { resources: [{ title, description: text, name, ...answer }], comments: [] },
    baseUrl,
  );
  return {
    resources: [...items.resources, ...added.resources],
    comments: [...items.comments, ...added.comments],
  };
}

/** What the server has to say against it, which may be nothing. Undefined if all went well. */
export function findRefusal(answer: Answer<unknown>): string | undefined {
  // Somebody else tells of a lost session.
  if (!answer.ok && (answer.reason === "session" || answer.reason === "replaced")) return undefined;
  const { errorMessage } = unwrap(answer.data);
  if (typeof errorMessage === "string" && errorMessage !== "") return errorMessage;
  return answer.ok ? undefined : "";
}

/** What was added to a member comes as the `response` of the answer. */
function unwrap(data: unknown): JsonObject {
  const answer = isObject(data) ? data : {};
  return isObject(answer.response) ? answer.response : answer;
}
