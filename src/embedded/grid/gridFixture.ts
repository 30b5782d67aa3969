import { vi } from "vitest";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { ViewerRecord } from "../../../sample-viewer/dashboard/ViewerRecord.ts";
import { isObject, type JsonObject, toList } from "../../shared/core/json.ts";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import type { HandlerRequest } from "../widget/WidgetRequestQueue.ts";
import type { GridHost } from "./GridHost.ts";
import { GridWidget } from "./GridWidget.ts";

const BASE = "http://shop.test/server/viewer";

/** A grid of one of the sample dashboards, with the server behind it and without a page. */
export async function startGrid(dashboard: string, title: string, properties: object = {}) {
  const server = new SampleServer();
  const signedIn = await server.answer(
    new Request(`${BASE}/Login`, {
      method: "POST",
      body: new URLSearchParams({ person: "demo", secret: "demo" }),
    }),
  );
  const cookie = signedIn.headers.get("set-cookie") ?? "";
  const ask = async (path: string, init: RequestInit = {}) => {
    const answer = await server.answer(
      new Request(`${BASE}/${path}`, { ...init, headers: { cookie } }),
    );
    return answer.ok ? answer.json() : undefined;
  };
  const all = await ask("api/dashboards");
  const { id } = all.find(({ name }: { name: string }) => name === dashboard);
  const { sid, widgets } = await ask(`api/dashboards/${id}/open`, { method: "POST" });
  const found = toList<JsonObject>(widgets).find((widget) => widget.title === title) ?? {};
  const record = new ViewerRecord({
    ...found,
    properties: { ...(found.properties as object), ...properties },
  });

  const sent: HandlerRequest[] = [];
  const apply = (answer: unknown) => void (isObject(answer) && record.apply(answer));
  /** As a page's queue does it: lists as JSON, one request after the other. */
  let last: Promise<unknown> = Promise.resolve();
  const getDataHandlerData: GridHost["getDataHandlerData"] = (request) => {
    sent.push(request);
    const body = new URLSearchParams({ SID: sid });
    for (const [name, value] of Object.entries(request)) {
      if (value !== undefined) body.set(name, isText(value) ? value : JSON.stringify(value));
    }
    const answer = last.then(() => ask("DataHandler.ashx", { method: "POST", body }));
    last = answer;
    return answer;
  };
  const grid = new GridWidget({
    widgetRecord: record,
    widgetId: Number(found.id),
    getDataHandlerData,
    updateWidget: apply,
    invokeApi: (name, ...[answer]) => name === "handleWidgetResponse" && apply(answer),
  });
  grid.attach();
  return { grid, record, server, sent, apply, sid, cookie, isDone: () => last };
}

/** The same on a page that offers what menus and clicks lead to, and keeps what it was asked for. */
export async function startGridPage(dashboard: string, title: string, currentMode = "edit") {
  const started = await startGrid(dashboard, title);
  const { server, cookie, sid, record, apply } = started;
  const posted: { readonly address: string; readonly body: JsonObject }[] = [];
  const page = {
    updateWidgetContext: vi.fn(),
    fireEvent: vi.fn(),
    fireOnController: vi.fn(),
    createEmbeddedDialog: vi.fn(() => ({ showBy: vi.fn() })),
  };
  const component = {
    ...{ getEl: () => undefined, getXY: () => [0, 0], setLoading: vi.fn() },
    getController: () => ({ fireEvent: page.fireOnController }),
  };
  vi.stubGlobal("fetch", (address: string, init: RequestInit = {}) => {
    posted.push({ address, body: JSON.parse(String(init.body)) });
    return server.answer(
      new Request(`${BASE}/${address}`, { ...init, headers: { ...init.headers, cookie } }),
    );
  });
  vi.stubGlobal("MessageBox", { error: vi.fn() });
  vi.stubGlobal("RESOURCES", await loadEmbeddedTexts("english"));
  vi.stubGlobal("RuntimeConfig", {
    getInitData: () => new ViewerRecord({ serverFeatures: { mixTypesEnabled: true } }),
    getAPIUrl: (path: string) => path,
    getSID: () => sid,
  });
  vi.stubGlobal("References", {
    getDashboardRecord: () => new ViewerRecord({ currentMode }),
    getComponentByWidgetId: () => component,
  });
  vi.stubGlobal("SystemUtil", { isPermissionAllowed: () => true });
  vi.stubGlobal("SelectedByUtil", {
    toKeyDimension: ({ keyId, dimId }: JsonObject) => ({ keyId, dimensionId: dimId }),
  });
  vi.stubGlobal("WidgetUtil", {
    updateWidgetContext: page.updateWidgetContext,
    getSpawnLocation: () => ({ x: 1, y: 2 }),
  });
  vi.stubGlobal("GlobalEvents", {
    fireEvent(name: string, event: JsonObject) {
      page.fireEvent(name, event);
      const own = toList<JsonObject>(event.widgets).find(({ id }) => id === record.get("id"));
      if (name === "processDashboardContext") apply(own);
    },
  });
  vi.stubGlobal("EmbeddedDialogCreator", page);
  return { ...started, page, posted };
}

const isText = (value: unknown): value is string => typeof value === "string";
