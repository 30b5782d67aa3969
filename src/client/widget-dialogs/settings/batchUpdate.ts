import type { JsonObject } from "../../../shared/core/json.ts";
import type { RequestFields } from "../../connection/Connection.ts";

/** Several changes of one widget, in one request. */
export function batchUpdate(...actions: readonly JsonObject[]): RequestFields {
  return { subAction: "batchUpdate", batchDashboardActionParams: JSON.stringify(actions) };
}

/** The server reads the properties as a text within a text. */
export function updateProperties(properties: object): JsonObject {
  return { subAction: "updateProperties", properties: JSON.stringify(properties) };
}
