import { isObject, type JsonObject, toObject } from "../../shared/core/json.ts";
import { refuse, request } from "./request.ts";

/** The full address of a path at the server, of which each part may hold anything. */
export function addressOf(...path: readonly (string | number)[]): string {
  const parts = path.map((part) => encodeURIComponent(part));
  return globalThis.RuntimeConfig?.getAPIUrl(parts.join("/")) ?? "";
}

/** Has the server change the dashboard. Some refusals come as an answer, and reject like all others. */
export async function submitChange(address: string, change: object): Promise<unknown> {
  const answer = await request(address, { method: "POST", body: change });
  const { errorMessage, id, widgets } = toObject(answer);
  if (typeof errorMessage !== "string" || errorMessage === "") return answer;
  // Widgets may tell what is wrong with their figures.
  if (id !== undefined || widgets !== undefined) return answer;
  return refuse(errorMessage);
}

/** Saves a change of a widget, and has the page show what comes of it. */
export async function changeWidget(address: string, change: object): Promise<void> {
  showWidget(await request(address, { method: "POST", body: change }));
}

/** Has the page show what comes of a change of a widget. */
export function showWidget(answer: unknown): void {
  globalThis.EmbeddedViewApi?.handleWidgetResponse?.(answer);
}

/** Has the page send a change of a widget's members, and take over what comes back. */
export function updateWidgetContext(fields: JsonObject): void {
  const updateParams = { ...fields, action: "updateWidgetContext" };
  globalThis.WidgetUtil?.updateWidgetContext({ updateParams });
}

/** Hands the answer of the page's data handler back to it. */
export function updateWidget(answer: unknown): void {
  if (isObject(answer)) globalThis.WidgetUtil?.updateWidgetWithContext(answer);
}
