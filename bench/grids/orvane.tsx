import { createRoot } from "react-dom/client";
import { Features } from "../../src/connection/Features.ts";
import { User } from "../../src/connection/User.ts";
import { Events } from "../../src/core/Events.ts";
import { GridWidget } from "../../src/grid-widgets/GridWidget.tsx";
import { english } from "../../src/text/english.ts";
import { Messages } from "../../src/ui/Messages.ts";
import "../../src/ui/design.css";
import { Widget } from "../../src/widgets/Widget.ts";
import type { WidgetEvents } from "../../src/widgets/WidgetHost.ts";
import { WidgetParameters } from "../../src/widgets/WidgetParameters.ts";
import type { makeData } from "./data.ts";

export function show(element: HTMLElement, { columns, rows }: ReturnType<typeof makeData>): void {
  const texts = { ...english, SECURE_STORAGE_ERROR: "" };
  const host = {
    texts,
    messages: new Messages(() => texts),
    features: new Features(),
    user: new User(),
    baseUrl: "",
    parameters: new WidgetParameters(),
    events: new Events<WidgetEvents>(),
    closed: new AbortController().signal,
    request: async () => undefined,
    merge: () => undefined,
  };
  const headers = columns.map((column, index) => ({ ...column, align: index ? "right" : "left" }));
  const swapGrid = {
    columns: {
      headerTrees: columns.map(({ dataIndex }) => ({ id: dataIndex })),
      headerMap: Object.fromEntries(headers.map((header) => [header.dataIndex, header])),
    },
    records: rows,
  };
  createRoot(element).render(<GridWidget widget={new Widget({ id: 1, swapGrid })} host={host} />);
}
