import { vi } from "vitest";
import { SampleServer } from "../../../sample-server/SampleServer.ts";

const BASE = "http://shop.test/server/viewer/";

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

/** A widget as the server has described it last. */
interface Widget {
  readonly id: number;
  readonly swapGrid: Grid;
  readonly context: {
    readonly dateSetupInfos: readonly { readonly customHeaderConfiguration: object }[];
  };
  readonly [field: string]: unknown;
}

/** A page of the sample server with an open dashboard, as the dialogs find it around them. */
export async function openGrid(dashboard: string, title: string) {
  const server = new SampleServer();
  const send = (address: string | URL, init?: RequestInit) =>
    server.answer(new Request(new URL(address, BASE), init));
  const signedIn = await send("Login", {
    method: "POST",
    body: new URLSearchParams({ person: "demo", secret: "demo" }),
  });
  const cookie = signedIn.headers.get("set-cookie") ?? "";
  vi.stubGlobal("fetch", (address: string, init: RequestInit = {}) =>
    send(address, { ...init, headers: { ...init.headers, cookie } }),
  );
  const entries = await (await fetch("api/dashboards")).json();
  const { id } = entries.find(({ name }: { name: string }) => name === dashboard);
  const opened = await (await fetch(`api/dashboards/${id}/open`, { method: "POST" })).json();
  let widget: Widget = opened.widgets.find((one: { title: string }) => one.title === title);
  const sid: string = opened.sid;

  vi.stubGlobal("RESOURCES", { UNEXPECTED_UNKNOWN_ERROR: "Unexpected" });
  vi.stubGlobal("RuntimeConfig", {
    getInitData: () => ({ get: () => undefined }),
    getAPIUrl: (path: string) => path,
    getSID: () => sid,
  });
  vi.stubGlobal("EmbeddedViewApi", {
    handleWidgetResponse: (answer: Partial<Widget>) => show(answer),
  });
  const show = (answer: Partial<Widget>) => {
    widget = { ...widget, ...answer };
  };
  return {
    server,
    sid,
    widgetId: widget.id,
    get widget(): Widget {
      return widget;
    },
    /** What the page has the data handler do for a view. Rejects with what is refused. */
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
    /** What stands in a column from the first row on. */
    read: (dataIndex: string) => widget.swapGrid.records.map((row) => row[dataIndex] ?? ""),
  };
}
