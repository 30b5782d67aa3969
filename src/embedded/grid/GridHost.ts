import type { JsonObject } from "../../shared/core/json.ts";
import type { InvokeApi, WidgetId } from "../host/HostApi.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import type { HandlerRequest, RequestOptions } from "../widget/WidgetRequestQueue.ts";

/** What the surrounding widget provides to its grid. */
export interface GridHost {
  readonly widgetRecord: WidgetRecord;
  readonly widgetId: WidgetId;
  /**
   * Sends a request after the widget's earlier ones are answered. If it fails, the user sees a message, and
   * the answer is undefined. It is also undefined if another dashboard has been opened.
   */
  sendRequest(request: HandlerRequest, options?: RequestOptions): Promise<JsonObject | undefined>;
  /** Passes an answer about the widget to the host page, which updates `widgetRecord`. */
  updateWidget(answer: object): void;
  readonly invokeApi: InvokeApi;
}

/** Builds a request for an action that needs the type of the widget as well as its id. */
export function buildWidgetRequest(
  { widgetId, widgetRecord }: GridHost,
  action: string,
  fields: object,
): HandlerRequest {
  return { action, ...fields, widgetId, widgetType: widgetRecord.get("type") };
}
