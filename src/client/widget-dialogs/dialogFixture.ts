import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { startClient } from "../../../tests/startClient.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import { routeTo } from "../app/links/Links.ts";
import type { FeatureFlags } from "../connection/Features.ts";
import { waitForAnswers, widgetOf } from "../dashboard/dashboardFixture.ts";
import type { DialogLists, TreeNode } from "./DialogLists.ts";

export interface WidgetToOpen {
  readonly path?: string;
  readonly id?: number;
  readonly features?: FeatureFlags;
  readonly dataSet?: number;
}

/** Opens a sample dashboard and loads one of its widgets. `updates` returns the requests since then. */
export async function openWidget({
  path = "/Published/Sales+Overview",
  id = 1,
  features = {},
  dataSet = DATA_SET.standard,
}: WidgetToOpen = {}) {
  const started = await startClient({ dataSet });
  const { app, server } = started;
  app.features.flags = { ...app.features.flags, ...features };
  app.routes.go(routeTo({ path }));
  await waitForAnswers();
  const dashboard = app.dashboards.current;
  if (!dashboard) throw new Error("The dashboard did not open.");
  const widget = widgetOf(dashboard, id);
  if (!widget.isLoaded) await dashboard.reloadFailedWidget(widget);
  server.forgetRequests();
  const updates = () => server.requestsFor("dashboard/update").map(({ fields }) => fields);
  return { ...started, dashboard, widget, updates };
}

export function search<Node extends TreeNode<Node>>(lists: DialogLists<Node>, text: string): void {
  lists.header.openOrSubmitSearch();
  lists.header.searchText = text;
  lists.header.openOrSubmitSearch();
}

/** Taps an available node, and waits for the answer. */
export function tapNode<Node extends TreeNode<Node>>(
  lists: DialogLists<Node>,
  name: string,
): Promise<void> {
  const node = lists.visibleNodes?.find(({ text }) => text === name);
  if (!node) throw new Error(`There is no ${name}.`);
  lists.openFolderOrToggleNode(node);
  return waitForAnswers();
}

/** Returns the parameters of one widget in a request. */
export function requestedParametersOf(fields: JsonObject | undefined, id = 1): JsonObject {
  const entries = JSON.parse(decodeURIComponent(String(fields?.widgets ?? "[]")));
  return entries.find((entry: JsonObject) => entry.id === id) ?? {};
}
