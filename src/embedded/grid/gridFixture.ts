import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { ViewerRecord } from "../../../sample-viewer/dashboard/ViewerRecord.ts";
import { isObject, type JsonObject, toList } from "../../shared/core/json.ts";
import type { HandlerRequest } from "../widget/WidgetRequestQueue.ts";
import { GridWidget } from "./GridWidget.ts";
import type { GridHost } from "./rows/RowSource.ts";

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
  return { grid, record, server, sent, apply, isDone: () => last };
}

const isText = (value: unknown): value is string => typeof value === "string";
