import { getResourceText } from "../text/pageTexts.ts";
import type { WidgetId } from "./HostApi.ts";
import { buildServerAddress, type RequestFailure, request } from "./request.ts";

/*
 * Some servers don't support the requests to these addresses. Without an answer, a dialog shows a message, or
 * works without the data. The README describes the requests and their answers.
 */

const widgetPath = (sid: string, widgetId: WidgetId) =>
  ["api", "dashboards", sid, "widgets", widgetId] as const;

export const optionalAddresses = {
  sorts: (sid: string, widgetId: WidgetId) =>
    buildServerAddress(...widgetPath(sid, widgetId), "sorts"),
  sparkline: (sid: string, widgetId: WidgetId, dataIndex: string) =>
    buildServerAddress(...widgetPath(sid, widgetId), "columns", dataIndex, "sparkline"),
  timeFrames: (name: "getoverrides" | "setoverrides") => buildServerAddress("api", "widgets", name),
  filterDimensions: (sid: string) =>
    buildServerAddress("api", "dashboards", sid, "filter-dimensions"),
  cohorts: (keyId: WidgetId, dimId: WidgetId) => buildServerAddress("api", "cohorts", keyId, dimId),
  traces: () => buildServerAddress("api", "traces"),
};

const NOT_FOUND = 404;

/**
 * Like `request`, for `optionalAddresses`. If the server doesn't support the request, the failure says so,
 * and the user can't retry.
 */
export async function requestIfSupported(...args: Parameters<typeof request>): Promise<unknown> {
  try {
    return await request(...args);
  } catch (failure) {
    const { response }: RequestFailure = Object(failure);
    if (response?.status !== NOT_FOUND) throw failure;
    const missing: RequestFailure = { message: getResourceText("NOT_OFFERED"), isFinal: true };
    throw missing;
  }
}
