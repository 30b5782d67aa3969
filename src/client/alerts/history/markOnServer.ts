import { type JsonObject, toList, toObjects, withoutNulls } from "../../../shared/core/json.ts";
import type { App } from "../../app/App.ts";
import type { AlertNotification } from "../notifications.ts";

/**
 * Marks notifications as read or unread at the server. Returns the refused ones, or undefined if the answer
 * contains no notifications. The error message waits for `canShowMessage`, because it would replace another
 * message.
 */
export async function markOnServer(
  { connection, messages, texts }: App,
  notifications: readonly AlertNotification[],
  isRead: boolean,
  canShowMessage: Promise<void> = Promise.resolve(),
): Promise<readonly AlertNotification[] | undefined> {
  const path = `api/notifications/markas${isRead ? "read" : "unread"}`;
  const answer = await connection.requestService(path, {
    // The server expects the state before the change.
    json: notifications.map((each) => ({ id: each.id, isRead: each.isRead === true })),
    isRepeatable: true,
  });
  if (answer.ok && toList(answer.data).length === 0) return undefined;
  if (!answer.ok && answer.message === "") return notifications;
  const refusedIds = new Set(findRefusedItems(answer.data).map(({ id }) => String(id)));
  const refused = notifications.filter(({ id }) => !answer.ok || refusedIds.has(id));
  if (refused.length > 0) {
    const text = isRead ? texts.MARK_NOTIFICATION_READ_ERROR : texts.MARK_NOTIFICATION_UNREAD_ERROR;
    void canShowMessage.then(() => messages.alert("", text));
  }
  return refused;
}

/** Returns the items with an error. In some answers, the name of this field begins with a capital letter. */
export function findRefusedItems(answer: unknown): readonly JsonObject[] {
  const items = toObjects(answer).map(withoutNulls);
  return items.filter((item) => "ErrorMessage" in item || "errorMessage" in item);
}
