import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";

/** Asks about kept filter sets. The server tells from the fields what is wanted. */
export function askFilterSets(
  app: App,
  fields: RequestFields,
  options: Pick<RequestOptions, "isFinal" | "isRepeatable" | "undo"> = {},
): Promise<Answer<unknown>> {
  return app.dashboards.ask(
    { resource: "filter", ...fields },
    { isStatusEnough: true, ...options },
  );
}
