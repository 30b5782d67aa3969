import { isObject, type JsonObject } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, Failure, RequestFields, RequestOptions } from "../connection/Connection.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { Widget } from "../widgets/Widget.ts";

/**
 * Asks what could be changed about a widget, or what a change would lead to. Neither changes it:
 * that is done by `dashboard.update` alone.
 */
export async function askAhead(
  app: App,
  { closed }: Dashboard,
  { id }: Widget,
  fields: RequestFields,
  options: RequestOptions = {},
): Promise<Answer<JsonObject>> {
  const answer = await app.dashboards.ask<JsonObject>(
    { resource: "dashboard", action: "update", widgetId: id, ...fields },
    { ...options, signal: closed },
  );
  const { data } = answer;
  const errorMessage = isObject(data) && data.errorMessage;
  const message = typeof errorMessage === "string" ? errorMessage : "";
  if (answer.ok) return message === "" ? answer : refuse(message, data);
  if (answer.reason !== "server") return answer;
  return { ...answer, message: message || app.texts.UNEXPECTED_UNKNOWN_ERROR };
}

/** An answer that says what is wrong is a failure, whatever its status. */
function refuse(message: string, data: unknown): Failure {
  return { ok: false, reason: "server", status: 200, message, data };
}
