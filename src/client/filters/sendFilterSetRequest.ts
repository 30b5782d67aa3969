import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";

/**
 * Sends a request about saved filter sets. It has no `action`, because the server recognises the operation by
 * the other fields.
 */
export function sendFilterSetRequest(
  app: App,
  fields: RequestFields,
  options: Pick<RequestOptions, "isIrreversible" | "isRepeatable" | "undo"> = {},
): Promise<Answer<unknown>> {
  return app.dashboards.requestData(
    { resource: "filter", ...fields },
    { acceptsPlainText: true, ...options },
  );
}
