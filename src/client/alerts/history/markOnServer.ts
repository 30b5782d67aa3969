import { type JsonObject, toList, toObjects, withoutNulls } from "../../../shared/core/json.ts";
import type { App } from "../../app/App.ts";
import type { AlertNotification } from "../notifications.ts";

/**
 * Tells the server that notifications were read, or are to count as unread. Gives those for which
 * it did not agree; undefined when the answer says nothing. The user is told once no question is open
 * that this would close.
 */
export async function markOnServer(
  { connection, messages, texts }: App,
  notifications: readonly AlertNotification[],
  isRead: boolean,
  answered: Promise<void> = Promise.resolve(),
): Promise<readonly AlertNotification[] | undefined> {
  const path = `api/notifications/markas${isRead ? "read" : "unread"}`;
  const answer = await connection.requestService(path, {
    // As they were before.
    json: notifications.map((each) => ({ id: each.id, isRead: each.isRead === true })),
    isRepeatable: true,
  });
  if (answer.ok && toList(answer.data).length === 0) return undefined;
  if (!answer.ok && answer.message === "") return notifications;
  const refusedIds = new Set(refusedIn(answer.data).map(({ id }) => String(id)));
  const refused = notifications.filter(({ id }) => !answer.ok || refusedIds.has(id));
  if (refused.length > 0) {
    const text = isRead ? texts.MARK_NOTIFICATION_READ_ERROR : texts.MARK_NOTIFICATION_UNREAD_ERROR;
    void answered.then(() => messages.alert("", text));
  }
  return refused;
}

/** The items that tell of a failure. Answers about marks write its name with a capital letter. */
export function refusedIn(answer: unknown): readonly JsonObject[] {
  const items = toObjects(answer).map(withoutNulls);
  return items.filter((item) => "ErrorMessage" in item || "errorMessage" in item);
}
