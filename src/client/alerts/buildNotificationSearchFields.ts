import type { App } from "../app/App.ts";

const DAYS = 365;

/** Returns the fields that all requests for notifications share. They select the alerts of the last year. */
export function buildNotificationSearchFields({ session }: App) {
  const start = new Date();
  start.setDate(start.getDate() - DAYS);
  return {
    pluginName: "widgetAlert",
    start: start.toISOString(),
    dataSetId: session.response?.dataSetId,
  };
}
