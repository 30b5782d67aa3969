import { isObject, type JsonObject, withoutNulls } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import { shrinkPhoto } from "../device/shrinkPhoto.ts";
import type { Draft } from "./Draft.ts";
import { type Items, readItems } from "./items.ts";

/** Hosts that stand before a server take in less than a phone's photo, unless told otherwise. */
const TOO_LARGE = 413;

/**
 * Sends what was written about a dashboard or a member, which the fields name. Gives what the server
 * says of it; undefined after a failure, of which the user then knows.
 */
export async function sendDraft(
  app: App,
  about: RequestFields,
  draft: Draft,
): Promise<JsonObject | undefined> {
  const { connection, dashboards, mask, messages, texts } = app;
  const photo = draft.kind === "photo" ? draft.photo : undefined;
  if (draft.kind === "photo" && !photo) {
    void messages.alert("", texts.UNEXPECTED_UNKNOWN_ERROR);
    return undefined;
  }
  const file = photo && (await mask.until(shrinkPhoto(photo), texts.UPLOADING_PROGRESS));
  const fields = { resource: "kman", infoType: "update", ...about, ...draft.fields };
  // With a file goes only what describes it: the server takes it in without the open dashboard.
  const answer = file
    ? await connection.requestData(fields, { file, mask: texts.UPLOADING_PROGRESS })
    : await dashboards.ask(fields, { isStatusEnough: draft.kind === "description" });
  return readOrTell(app, answer);
}

/** What the server says. Undefined after a failure, of which the user then knows. */
export function readOrTell(
  { messages, texts }: App,
  answer: Answer<unknown>,
): JsonObject | undefined {
  // Who has given it up knows, and somebody else tells of a lost session.
  if (!answer.ok && answer.message === "") return undefined;
  const refusal = findRefusal(answer);
  if (refusal === undefined) return unwrap(answer.data);
  const isTooLarge = !answer.ok && answer.status === TOO_LARGE;
  const reason = isTooLarge ? texts.FILE_SIZE_TOO_LARGE : texts.UNEXPECTED_UNKNOWN_ERROR;
  void messages.alert("", refusal || reason);
  return undefined;
}

/**
 * Adds a comment or a resource to the known ones, and gives them all; undefined after a failure, of which the
 * user then knows. Whoever saves the same once more got no answer to it, but the server may have it: `look` gives
 * what is there by now.
 */
export async function addDraft(
  app: App,
  about: RequestFields,
  draft: Draft,
  known: Items,
  look: () => Promise<Items | undefined>,
): Promise<Items | undefined> {
  // Phones may give all photos the same name.
  const content = JSON.stringify([about, draft.fields, draft.photo?.size]);
  const before = draft.sent?.content === content ? draft.sent : undefined;
  const items = before ? await look() : known;
  if (!items) return undefined;
  const count = countLike(draft, items);
  if (before && count > before.count) return items;
  draft.noteSent({ content, count });
  const answer = await sendDraft(app, about, draft);
  return answer && addSent(items, draft, answer, app.connection.baseUrl);
}

function countLike({ kind, text, title }: Draft, { comments, resources }: Items): number {
  if (kind === "comment") return comments.filter((each) => each.text === text).length;
  // One without a title is called by its address. With a file, browsers send other line ends.
  return resources.filter(
    (each) =>
      each.description.replaceAll("\r\n", "\n") === text && (title === "" || each.title === title),
  ).length;
}

/** Puts what was sent at the end of its list. What the server does not repeat is as it was sent just now. */
function addSent(items: Items, draft: Draft, answer: JsonObject, baseUrl: string): Items {
  const { kind, link: name, text, title } = draft;
  const told = { createdOn: new Date().toISOString(), ...withoutNulls(answer) };
  const added = readItems(
    kind === "comment"
      ? { resources: [], comments: [{ text, ...told }] }
      : { resources: [{ title, description: text, name, ...told }], comments: [] },
    baseUrl,
  );
  return {
    resources: [...items.resources, ...added.resources],
    comments: [...items.comments, ...added.comments],
  };
}

/** What the server has to say against it, which may be nothing. Undefined if all went well. */
export function findRefusal(answer: Answer<unknown>): string | undefined {
  const { errorMessage } = unwrap(answer.data);
  if (typeof errorMessage === "string" && errorMessage !== "") return errorMessage;
  return answer.ok ? undefined : "";
}

/** What was added to a member comes as the `response` of the answer. */
function unwrap(data: unknown): JsonObject {
  const answer = isObject(data) ? data : {};
  return isObject(answer.response) ? answer.response : answer;
}
