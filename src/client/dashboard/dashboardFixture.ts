import { expect, vi } from "vitest";
import { startClient } from "../../../tests/startClient.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import { SlotLayout } from "../layouts/slots/SlotLayout.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardResponse, WidgetAnswer } from "./DashboardResponse.ts";

export const ID = "10000000-0000-4000-8000-000000000001";
export const OTHER_ID = "20000000-0000-4000-8000-000000000002";

export const chart = (id: number, more: JsonObject = {}): WidgetAnswer => ({
  id,
  type: "comparative",
  title: `Widget ${id}`,
  isLoaded: true,
  properties: { mode: "chart" },
  ...more,
});
export const unloaded = { isLoaded: false, properties: undefined };

/**
 * Returns a dashboard with three slots. The first slot has three widgets, of which one is loaded. The second
 * slot has one widget, and the third is empty.
 */
export const dashboard = (more: Partial<DashboardResponse> = {}): DashboardResponse => ({
  id: ID,
  sid: "s1",
  name: "Sales",
  path: "/Published/Sales",
  widgets: [chart(1), chart(2, unloaded), chart(3, unloaded), chart(4)],
  layout: {
    layoutType: "l2x1",
    layoutStructure: {
      contains: [
        { contains: [{ widgetIds: [1, 2, 3] }, { widgetIds: [4] }] },
        { contains: [{ widgetIds: [] }] },
      ],
    },
  },
  ...more,
});

const BREAKPOINTS = [
  { name: "mobile", breakpoint: 0, cols: 1 },
  { name: "tablet", breakpoint: 600, cols: 2 },
].map((config) => ({ ...config, enabledForMobile: true, rowHeight: 300 }));

const inCell = (x: number, y: number) => ({
  mode: "chart",
  layoutConfig: [
    { breakpointName: "mobile", position: { x: 0, y: x + y }, size: { width: 1, height: 1 } },
    { breakpointName: "tablet", position: { x, y }, size: { width: 1, height: 1 } },
  ],
});

/**
 * Returns a dashboard with a free grid, which contains a widget and a tab widget. The first tab has one
 * widget. The second tab has two widgets that are not loaded.
 */
export const freeGrid = (more: Partial<DashboardResponse> = {}): DashboardResponse =>
  dashboard({
    layout: null,
    preferences: { breakpointConfigs: BREAKPOINTS },
    widgets: [
      chart(1, { chart: {}, properties: inCell(0, 0) }),
      chart(2, {
        type: "tabWidget",
        isLoaded: false,
        properties: inCell(1, 0),
        tabs: [
          { tabName: "One", widgets: [{ widgetId: 3 }] },
          { tabName: "Two", widgets: [{ widgetId: 4 }, { widgetId: 5 }, { widgetId: 99 }] },
        ],
      }),
      chart(3, { chart: {}, properties: inCell(0, 0) }),
      chart(4, { isLoaded: false, properties: inCell(0, 0) }),
      chart(5, { isLoaded: false, properties: inCell(0, 1) }),
    ],
    ...more,
  });

export const otherDashboard = (more: Partial<DashboardResponse> = {}) =>
  dashboard({ id: OTHER_ID, sid: "s2", name: "Stock", ...more });

export function slotsOf({ layout }: Dashboard): SlotLayout {
  if (layout instanceof SlotLayout) return layout;
  throw new Error("The dashboard has no slots.");
}

export function widgetOf({ widgets }: Dashboard, id: number): Widget {
  const widget = widgets.find((each) => each.id === id);
  if (!widget) throw new Error(`There is no widget ${id}.`);
  return widget;
}

type Options = NonNullable<Parameters<typeof startClient>[0]>;

/** Starts a signed-in client. Its server sends the prepared answers in their order, each one once. */
export async function startDashboards(options: Options = {}) {
  const started = await startClient(options);
  const { app, server } = started;
  const prepare = (operation: string, ...bodies: object[]) => {
    for (const body of bodies) server.fail(`dashboard/${operation}`, { status: 200, body });
  };
  /** Opens a dashboard as if the user had tapped its name. */
  const open = async (response = dashboard()) => {
    prepare("open", response);
    await app.dashboards.showDashboard(response.id ?? "", { addsHistoryEntry: true });
    const { current } = app.dashboards;
    if (!current || current.description.id !== response.id)
      throw new Error("The dashboard did not open.");
    return current;
  };
  const updates = () => server.requestsFor("dashboard/update").map(({ fields }) => fields);
  return { ...started, prepare, open, updates };
}

/** Starts a signed-in client, and opens a dashboard of the sample server. */
export async function openSample(name: string, options: Options = {}) {
  const started = await startClient(options);
  await started.app.dashboards.showDashboard(`&dashboard=${name}`, { addsHistoryEntry: true });
  await waitForAnswers();
  const { current: dashboard } = started.app.dashboards;
  if (!dashboard) throw new Error(`${name} did not open.`);
  return { ...started, dashboard };
}

/**
 * Opens a link to "Returns Desk" as soon as the client sends a request with this text. The request only
 * reaches the server when that dashboard is open.
 */
export function openLinkDuring(
  { app, client, device }: Awaited<ReturnType<typeof startClient>>,
  text: string,
): Promise<void> {
  const { fetch } = device;
  return new Promise((resolve) => {
    const sending = vi.spyOn(device, "fetch").mockImplementation(async (request) => {
      if (!(await request.clone().text()).includes(text)) return fetch(request);
      sending.mockImplementation(fetch);
      await client.links.openUrl("orvane://?dashboard=Returns+Desk&categoryId=1");
      await expect.poll(() => app.dashboards.current?.title).toBe("Returns Desk");
      resolve();
      request.signal.throwIfAborted();
      return fetch(request);
    });
  });
}

const ROUNDS = 10;

/** Waits until all answers have arrived, except those that a test delays. */
export async function waitForAnswers(): Promise<void> {
  for (let round = 0; round < ROUNDS; round++) {
    await new Promise((resolve) => setTimeout(resolve));
  }
}
