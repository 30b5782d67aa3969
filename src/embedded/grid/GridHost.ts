import type { JsonObject } from "../../shared/core/json.ts";
import type { InvokeApi, WidgetId } from "../host/HostApi.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import type { HandlerRequest, RequestOptions } from "../widget/WidgetRequestQueue.ts";

/** What a grid needs of the widget that it stands in. */
export interface GridHost {
  readonly widgetRecord: WidgetRecord;
  readonly widgetId: WidgetId;
  /** Waits for the widget's earlier requests. Without an answer, the user knows or has left. */
  getDataHandlerData(
    request: HandlerRequest,
    options?: RequestOptions,
  ): Promise<JsonObject | undefined>;
  /** Has the page take over the answer to a request about the widget. */
  updateWidget(answer: object): void;
  readonly invokeApi: InvokeApi;
}

/** Some requests name the type of the widget as well. */
export function describeRequest(
  { widgetId, widgetRecord }: GridHost,
  action: string,
  fields: object,
): HandlerRequest {
  return { action, ...fields, widgetId, widgetType: widgetRecord.get("type") };
}
