import { observer } from "mobx-react-lite";
import { memo, useState } from "react";
import { AppState } from "../../host/AppState.tsx";
import { DynamicLayout } from "../DynamicLayout.tsx";
import type { SampleHost } from "./SampleHost.ts";
import { configs, manyWidgets, storeOverview } from "./samples.ts";
import "./host-page.css";

const WIDTHS = ["100%", "380px", "700px", "1000px"];

/** A page that has nothing of this client but the grid, and lets all widgets be moved and resized. */
export const HostPage = observer(function HostPage({ host }: { host: SampleHost }) {
  const [width, setWidth] = useState("100%");
  const [overlappingWidgets, setOverlapping] = useState(true);
  const [preventCollision, setPreventing] = useState(false);
  const isMany = host.widgets.length === manyWidgets.length;
  const widgets = host.widgets.map(({ key, title, layouts }) => ({
    key,
    layouts,
    renderable: <SampleWidgetView title={title} />,
    draggableHandle: ".host-widget-title",
    isDraggable: true,
    isResizable: true,
  }));
  return (
    <>
      <h1>Dashboard grid</h1>
      <p>
        Drag widgets by their titles, and resize them at their edges. This page keeps its own look:
        the grid styles nothing but itself.
      </p>
      <form className="host-choices">
        <label>
          Width{" "}
          <select value={width} onChange={({ target }) => setWidth(target.value)}>
            {WIDTHS.map((each) => (
              <option key={each}>{each}</option>
            ))}
          </select>
        </label>
        <Switch label="Overlapping" isOn={overlappingWidgets} onChange={setOverlapping} />
        <Switch label="Prevent collisions" isOn={preventCollision} onChange={setPreventing} />
        <Switch
          label="300 widgets"
          isOn={isMany}
          onChange={(isOn) => host.show(isOn ? manyWidgets : storeOverview)}
        />
      </form>
      <div className="host-grid" style={{ width }}>
        <AppState hostApi={host}>
          <DynamicLayout
            breakpointConfigs={configs}
            widgets={widgets}
            rules={{ overlappingWidgets, preventCollision }}
            isRoot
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

type SwitchProps = { label: string; isOn: boolean; onChange: (isOn: boolean) => void };

function Switch({ label, isOn, onChange }: SwitchProps) {
  return (
    <label>
      <input type="checkbox" checked={isOn} onChange={({ target }) => onChange(target.checked)} />{" "}
      {label}
    </label>
  );
}

/** Its button shows that taps still reach what a cell holds. */
const SampleWidgetView = memo(function SampleWidgetView({ title }: { title: string }) {
  const [taps, setTaps] = useState(0);
  return (
    <article className="host-widget">
      <h3 className="host-widget-title">{title}</h3>
      <button type="button" onClick={() => setTaps(taps + 1)}>
        {taps} taps
      </button>
    </article>
  );
});
