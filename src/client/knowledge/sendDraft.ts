import { isObject, type JsonObject, withoutNulls } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import { shrinkPhoto } from "../device/shrinkPhoto.ts";
import type { Draft } from "./Draft.ts";
import { type Items, readItems } from "./items.ts";

/** Proxies return this HTTP status if a file is too large for them, as photos from phones often are. */
const STATUS_TOO_LARGE = 413;

/**
 * Sends a draft. `subjectFields` identify the dashboard or member to which it belongs. After a failure, shows
 * a message and returns undefined.
 */
export async function sendDraft(
  app: App,
  subjectFields: RequestFields,
  draft: Draft,
): Promise<JsonObject | undefined> {
  const { connection, dashboards, mask, messages, texts } = app;
  const photo = draft.kind === "photo" ? draft.photo : undefined;
  if (draft.kind === "photo" && !photo) {
    void messages.alert("", texts.UNEXPECTED_UNKNOWN_ERROR);
    return undefined;
  }
  const file = photo && (await mask.showUntil(shrinkPhoto(photo), texts.UPLOADING_PROGRESS));
  const fields = { resource: "kman", infoType: "update", ...subjectFields, ...draft.requestFields };
  // Requests with a file don't contain the fields about the open dashboard, because the server doesn't need
  // them.
  const answer = file
    ? await connection.requestData(fields, { file, mask: texts.UPLOADING_PROGRESS })
    : await dashboards.requestData(fields, { acceptsPlainText: draft.kind === "description" });
  return readAnswerOrAlert(app, answer);
}

/** Returns the content of an answer. After a failure, shows a message and returns undefined. */
export function readAnswerOrAlert(
  { messages, texts }: App,
  answer: Answer<unknown>,
): JsonObject | undefined {
  // Show no message: the user has cancelled the request, or already knows that the session is lost.
  if (!answer.ok && answer.message === "") return undefined;
  const errorMessage = errorMessageOf(answer);
  if (errorMessage === undefined) return unwrapAnswer(answer.data);
  const isTooLarge = !answer.ok && answer.status === STATUS_TOO_LARGE;
  const reason = isTooLarge ? texts.FILE_SIZE_TOO_LARGE : texts.UNEXPECTED_UNKNOWN_ERROR;
  void messages.alert("", errorMessage || reason);
  return undefined;
}

/**
 * Sends a comment or a resource, and returns all items, including the new one. After a failure, shows a
 * message and returns undefined. If the answer to an earlier attempt was lost, the server may have saved the
 * draft. `loadItems` is then called to check this, so that the item isn't added twice.
 */
export async function sendDraftOnce(
  app: App,
  subjectFields: RequestFields,
  draft: Draft,
  knownItems: Items,
  loadItems: () => Promise<Items | undefined>,
): Promise<Items | undefined> {
  // Compare the size of photos, too, because phones may give all of them the same name.
  const content = JSON.stringify([subjectFields, draft.requestFields, draft.photo?.size]);
  const lastAttempt = draft.lastAttempt?.content === content ? draft.lastAttempt : undefined;
  const items = lastAttempt ? await loadItems() : knownItems;
  if (!items) return undefined;
  const count = countEqualItems(draft, items);
  if (lastAttempt && count > lastAttempt.count) return items;
  draft.recordAttempt({ content, count });
  const answer = await sendDraft(app, subjectFields, draft);
  return answer && addSentItem(items, draft, answer, app.connection.baseUrl);
}

function countEqualItems({ kind, text, title }: Draft, { comments, resources }: Items): number {
  if (kind === "comment") return comments.filter((each) => each.text === text).length;
  // Ignore an empty title, because the server replaces it with the address. Ignore "\r", because browsers add
  // it to each line break in requests with a file.
  return resources.filter(
    (each) =>
      each.description.replaceAll("\r\n", "\n") === text && (title === "" || each.title === title),
  ).length;
}

/**
 * Adds the new item at the end of its list. The answer contains only some of its fields. The others are those
 * of the draft.
 */
function addSentItem(items: Items, draft: Draft, answer: JsonObject, baseUrl: string): Items {
  const { kind, link: name, text, title } = draft;
  const answerFields = { createdOn: new Date().toISOString(), ...withoutNulls(answer) };
  const added = readItems(
    kind === "comment"
      ? { resources: [], comments: [{ text, ...answerFields }] }
      : { resources: [{ title, description: text, name, ...answerFields }], comments: [] },
    baseUrl,
  );
  return {
    resources: [...items.resources, ...added.resources],
    comments: [...items.comments, ...added.comments],
  };
}

/** Returns an empty text for an error without a message, and undefined if the request has succeeded. */
export function errorMessageOf(answer: Answer<unknown>): string | undefined {
  const { errorMessage } = unwrapAnswer(answer.data);
  if (typeof errorMessage === "string" && errorMessage !== "") return errorMessage;
  return answer.ok ? undefined : "";
}

/** If a comment or resource was added to a member, the content of the answer is in its field `response`. */
function unwrapAnswer(data: unknown): JsonObject {
  const answer = isObject(data) ? data : {};
  return isObject(answer.response) ? answer.response : answer;
}
