import { vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { type JsonObject, toList } from "../../shared/core/json.ts";
import type { WidgetId } from "./HostApi.ts";

const BASE = "http://shop.test/server/viewer/";

/**
 * Creates a sample server, signs in, and opens one of its dashboards in the web viewer. With the strict data
 * set, the server sends as little as other servers may, and null for missing values.
 */
export async function openDashboard(name: string, dataSet: number = DATA_SET.standard) {
  const server = new SampleServer();
  let instanceId = "";
  const send = (address: string, init: RequestInit = {}) => {
    const request = new Request(new URL(address, BASE), init);
    request.headers.set("InstanceID", instanceId);
    return server.answer(request);
  };
  // Scripts can't read the cookie of the viewer's own sign-in, so sign in like the phone client.
  const fields = { resource: "authentication", username: "demo", password: "demo" };
  const body = new URLSearchParams({ ...fields, serverIndex: String(dataSet) });
  const signedIn = await send("../mobile.ashx", { method: "POST", body });
  ({ instanceId } = await signedIn.json());
  const entries = await (await send("api/dashboards")).json();
  const { id } = entries.find((entry: { name: string }) => entry.name === name);
  const { sid, widgets } = await (
    await send(`api/dashboards/${id}/open`, { method: "POST" })
  ).json();
  return { server, send, sid: String(sid), widgets: toList<JsonObject>(widgets) };
}

/** Replaces `fetch` with requests that get no answer, and only end when they are aborted. */
export const fetchForEver: typeof fetch = (_, init) =>
  new Promise((_resolve, reject) => {
    init?.signal?.throwIfAborted();
    init?.signal?.addEventListener("abort", () => reject(init.signal?.reason));
  });

type Row = Readonly<Record<string, string>>;

interface Grid {
  readonly columns: {
    readonly headerTrees: readonly { readonly id: string }[];
    readonly headerMap: Readonly<Record<string, Readonly<Record<string, unknown>>>>;
  };
  readonly records: readonly Row[];
  readonly rowTotals: readonly Row[];
  readonly sortInfo: object;
}

/** A widget as the server last described it. */
interface Widget {
  readonly id: WidgetId;
  readonly swapGrid: Grid;
  readonly context: {
    readonly dateSetupInfos: readonly { readonly customHeaderConfiguration: object }[];
  };
  readonly [field: string]: unknown;
}

/**
 * Opens a dashboard of the sample server, and simulates a host page that shows its widget with this title.
 */
export async function openGrid(dashboard: string, title: string, dataSet?: number) {
  const { server, send, sid, widgets } = await openDashboard(dashboard, dataSet);
  const found = toList<Widget>(widgets).find((one) => one.title === title);
  if (!found) throw new Error(`There is no widget ${title}.`);
  let widget = found;
  vi.stubGlobal("fetch", send);
  vi.stubGlobal("RESOURCES", {
    UNEXPECTED_UNKNOWN_ERROR: "Unexpected",
    NOT_OFFERED: "Not offered",
  });
  vi.stubGlobal("RuntimeConfig", {
    getInitData: () => ({ get: () => undefined }),
    getAPIUrl: (path: string) => path,
    getSID: () => sid,
  });
  vi.stubGlobal("EmbeddedViewApi", {
    handleWidgetResponse: (answer: Partial<Widget>) => show(answer),
  });
  const show = (answer: Partial<Widget>) => {
    const swapGrid = { ...widget.swapGrid, ...answer.swapGrid };
    widget = { ...widget, ...answer, swapGrid };
  };
  return {
    server,
    sid,
    widgetId: widget.id,
    get widget(): Widget {
      return widget;
    },
    /**
     * Sends an action to the server's data handler, as the host page does for a view. Rejects if the server
     * refuses it.
     */
    async handle(fields: Readonly<Record<string, unknown>>): Promise<void> {
      const all = { ...fields, SID: sid, widgetId: widget.id };
      const body = new URLSearchParams(
        Object.entries(all).map(([name, value]) => [name, String(value)]),
      );
      const response = await fetch("DataHandler.ashx", { method: "POST", body });
      const data = await response.json();
      if (!response.ok) throw { response: { status: response.status, data } };
      show(data);
    },
    /** Returns the values of a column, from the first row on. */
    read: (dataIndex: string) => widget.swapGrid.records.map((row) => row[dataIndex] ?? ""),
  };
}
