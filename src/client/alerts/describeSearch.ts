import type { App } from "../app/App.ts";

const DAYS = 365;

/** What the requests for notifications have in common: those of alerts, from the last year. */
export function describeSearch({ session }: App) {
  const start = new Date();
  start.setDate(start.getDate() - DAYS);
  return {
    pluginName: "widgetAlert",
    start: start.toISOString(),
    dataSetId: session.response?.dataSetId,
  };
}
