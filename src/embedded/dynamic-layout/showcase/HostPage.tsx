import { observer } from "mobx-react-lite";
import { memo, useMemo, useState } from "react";
import type { DynamicWidgetEntry } from "../../../shared/dashboard-grid/widgetEntries.ts";
import { AppState, useAppState } from "../../host/AppState.tsx";
import { DynamicLayout } from "../DynamicLayout.tsx";
import { Choice, Switch } from "./controls.tsx";
import type { SampleHost } from "./SampleHost.ts";
import { configs, manyWidgets, type SampleWidget, storeOverview } from "./samples.ts";
import "./host-page.css";

const WIDTHS = ["100%", "380px", "700px", "1000px"];

/** A page that only uses the grid. All widgets can be moved and resized. */
export const HostPage = observer(function HostPage({ host }: { host: SampleHost }) {
  const [width, setWidth] = useState("100%");
  const isMany = host.widgets.length === manyWidgets.length;
  const widgets = useMemo(() => host.widgets.map(toWidgetEntry), [host.widgets]);
  return (
    <>
      <h1>Dashboard grid</h1>
      <p>
        Drag widgets by their titles, and resize them at their edges. This page keeps its own look:
        the grid styles nothing but itself.
      </p>
      <form className="host-choices">
        <Choice label="Width" options={WIDTHS} value={width} onChange={setWidth} />
        <Switch
          label="300 widgets"
          isOn={isMany}
          onChange={(isOn) => host.setWidgets(isOn ? manyWidgets : storeOverview)}
        />
      </form>
      <div className="host-grid" style={{ width }}>
        <AppState hostApi={host} selectedWidgetId={host.selectedId}>
          <DynamicLayout
            breakpointConfigs={configs}
            widgets={widgets}
            levelDetails={{ level: 1 }}
          />
        </AppState>
      </div>
      <h2>Calls</h2>
      <ol className="host-calls">
        {host.calls.map(({ number, text }) => (
          <li key={number} value={number}>
            {text}
          </li>
        ))}
      </ol>
    </>
  );
});

function toWidgetEntry({ key, title, layouts }: SampleWidget): DynamicWidgetEntry {
  return {
    key,
    layouts,
    renderable: <SampleWidgetView id={key} title={title} />,
    draggableHandle: ".host-widget-title",
    isDraggable: true,
    isResizable: true,
  };
}

type SampleWidgetProps = { id: string; title: string };

/** The first button counts its taps, to show that they reach the content of a cell. */
const SampleWidgetView = memo(function SampleWidgetView({ id, title }: SampleWidgetProps) {
  const { selectedWidgetId, selectWidget, closeWidget } = useAppState().view;
  const [taps, setTaps] = useState(0);
  return (
    <article className={id === selectedWidgetId ? "host-widget host-selected" : "host-widget"}>
      <h3 className="host-widget-title">{title}</h3>
      <button type="button" onClick={() => setTaps(taps + 1)}>
        {taps} taps
      </button>
      <button type="button" onClick={() => selectWidget(id)}>
        Select
      </button>
      <button type="button" onClick={() => closeWidget(id)}>
        Close
      </button>
    </article>
  );
});
