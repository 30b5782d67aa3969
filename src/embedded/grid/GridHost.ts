import type { JsonObject } from "../../shared/core/json.ts";
import type { InvokeApi, WidgetId } from "../host/HostApi.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import type { HandlerRequest, RequestOptions } from "../widget/WidgetRequestQueue.ts";

/** What the surrounding widget provides to its grid. */
export interface GridHost {
  readonly widgetRecord: WidgetRecord;
  readonly widgetId: WidgetId;
  /**
   * Sends a request once the widget's earlier ones are answered. Returns undefined if another dashboard has
   * been opened, or if the request failed. The user has then been told.
   */
  getDataHandlerData(
    request: HandlerRequest,
    options?: RequestOptions,
  ): Promise<JsonObject | undefined>;
  /** Passes the answer to a request about the widget to the page, which updates its record. */
  updateWidget(answer: object): void;
  readonly invokeApi: InvokeApi;
}

/** Some actions need the type of the widget as well as its id. */
export function buildWidgetRequest(
  { widgetId, widgetRecord }: GridHost,
  action: string,
  fields: object,
): HandlerRequest {
  return { action, ...fields, widgetId, widgetType: widgetRecord.get("type") };
}
