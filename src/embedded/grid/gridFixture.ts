import { vi } from "vitest";
import { ViewerRecord } from "../../../sample-viewer/dashboard/ViewerRecord.ts";
import { isObject, type JsonObject, toList, toObject } from "../../shared/core/json.ts";
import { openDashboard } from "../host/viewerFixture.ts";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import type { HandlerRequest } from "../widget/WidgetRequestQueue.ts";
import type { GridHost } from "./GridHost.ts";
import { GridWidget } from "./GridWidget.ts";

/** Opens a dashboard of a new sample server, and starts one of its grids without a page. */
export async function startGrid(dashboard: string, title: string, properties: object = {}) {
  const made = makeGrid(await openDashboard(dashboard), title, properties);
  return { ...made, end: made.grid.mount() };
}

function makeGrid(
  { server, send, sid, widgets }: Awaited<ReturnType<typeof openDashboard>>,
  title: string,
  properties: object = {},
) {
  const found = widgets.find((widget) => widget.title === title) ?? {};
  const record = new ViewerRecord({
    ...found,
    properties: { ...(found.properties as object), ...properties },
  });

  const sent: HandlerRequest[] = [];
  const apply = (answer: unknown) => void (isObject(answer) && record.apply(answer));
  /** Like `WidgetRequestQueue`, this sends one request after the other, with lists as JSON. */
  let last: Promise<unknown> = Promise.resolve();
  const sendRequest: GridHost["sendRequest"] = (request, options) => {
    sent.push(request);
    const body = new URLSearchParams({ SID: sid });
    for (const [name, value] of Object.entries(request)) {
      if (value !== undefined) body.set(name, isText(value) ? value : JSON.stringify(value));
    }
    const answer = last.then(async () => {
      const response = await send("DataHandler.ashx", { method: "POST", body });
      const data: unknown = response.ok ? await response.json() : undefined;
      if (response.ok && options?.acceptsAnyAnswer) return toObject(data);
      return isObject(data) ? data : undefined;
    });
    last = answer;
    return answer;
  };
  const grid = new GridWidget({
    widgetRecord: record,
    widgetId: Number(found.id),
    sendRequest,
    updateWidget: apply,
    invokeApi: (name, ...[answer]) => name === "handleWidgetResponse" && apply(answer),
  });
  return { grid, record, server, send, sent, apply, sid, isDone: () => last };
}

/**
 * Like `startGrid`, but with a simulated page, which menus and clicks need. `page` contains mocks of the
 * page's functions, and `posted` lists the requests.
 */
export async function startGridPage(dashboard: string, title: string, currentMode = "edit") {
  const opened = await openDashboard(dashboard);
  const made = makeGrid(opened, title);
  const { grid, send, sid, record } = made;
  let records = [record];
  const posted: { readonly address: string; readonly body: JsonObject }[] = [];
  const page = {
    updateWidgetContext: vi.fn(),
    fireEvent: vi.fn(),
    fireOnController: vi.fn(),
    createEmbeddedDialog: vi.fn(() => ({ showBy: vi.fn() })),
  };
  const component = {
    getEl: () => undefined,
    getXY: () => [0, 0],
    setLoading: vi.fn(),
    getController: () => ({ fireEvent: page.fireOnController }),
  };
  vi.stubGlobal("fetch", (address: string, init: RequestInit = {}) => {
    posted.push({ address, body: JSON.parse(String(init.body)) });
    return send(address, init);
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
      if (name !== "processDashboardContext") return;
      for (const widget of toList<JsonObject>(event.widgets)) {
        records.find((each) => each.get("id") === widget.id)?.apply(widget);
      }
    },
  });
  vi.stubGlobal("EmbeddedDialogCreator", page);
  return {
    ...made,
    end: grid.mount(),
    page,
    posted,
    addGrid(title: string) {
      const added = makeGrid(opened, title);
      records = [...records, added.record];
      return { ...added, end: added.grid.mount() };
    },
  };
}

const isText = (value: unknown): value is string => typeof value === "string";
