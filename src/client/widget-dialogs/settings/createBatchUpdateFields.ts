import type { JsonObject } from "../../../shared/core/json.ts";
import type { RequestFields } from "../../connection/Connection.ts";

/** Returns the fields for a request that makes several changes to one widget. */
export function createBatchUpdateFields(...actions: readonly JsonObject[]): RequestFields {
  return { subAction: "batchUpdate", batchDashboardActionParams: JSON.stringify(actions) };
}

/**
 * Returns the change of a widget's properties for a request with several changes. The server expects the
 * properties as a JSON text inside another one.
 */
export function propertiesUpdateAction(properties: object): JsonObject {
  return { subAction: "updateProperties", properties: JSON.stringify(properties) };
}
