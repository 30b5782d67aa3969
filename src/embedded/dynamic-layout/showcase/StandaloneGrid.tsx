import { useState } from "react";
import type { GridItems } from "../../../shared/dashboard-grid/layout/layoutItems.ts";
import type { ResponsiveLayouts } from "../../../shared/dashboard-grid/layout/responsive.ts";
import { ResponsiveDashboardGridLayout } from "../../../shared/dashboard-grid/ResponsiveDashboardGridLayout.tsx";
import { Choice, Switch } from "./controls.tsx";

const DRAGGABLE_ELEMENTS = ["Note", "Clock"];
const WIDTHS = ["340", "620", "900"];
const SCALES = ["1", "0.5", "1.5"];

/** Only for the breakpoint "wide". The grid derives the layouts for the other breakpoints. */
const layouts = {
  wide: [
    { i: "Sales", x: 0, y: 0, w: 4, h: 2 },
    { i: "Margin", x: 4, y: 0, w: 4, h: 2, minW: 2, maxW: 6 },
    { i: "Fixed", x: 8, y: 0, w: 2, h: 2, static: true },
    { i: "Above", x: 3, y: 1, w: 2, h: 2, absoluteLayout: true },
  ],
};

/**
 * A grid on which the user can drop other elements of the page. It stores the layout for each width itself.
 */
export function StandaloneGrid() {
  const [width, setWidth] = useState("900");
  const [transformScale, setScale] = useState("1");
  const [isBounded, setBounded] = useState(false);
  const [overlappingWidgets, setOverlapping] = useState(true);
  const [cells, setCells] = useState(layouts.wide.map(({ i }) => i));
  const [storedLayouts, setStoredLayouts] = useState<ResponsiveLayouts>(layouts);
  const [breakpoint, setBreakpoint] = useState("");
  const [layoutText, setLayoutText] = useState(() => describeLayout(layouts.wide));
  const insertDroppedElement = (layout: GridItems, { i }: { i: string }, event: DragEvent) => {
    const title = `${event.dataTransfer?.getData("text/plain")} ${cells.length + 1}`;
    setCells([...cells, title]);
    setStoredLayouts({
      ...storedLayouts,
      [breakpoint]: layout.map((item) => (item.i === i ? { ...item, i: title } : item)),
    });
  };
  return (
    <section>
      <h2>A grid of its own</h2>
      <p>
        Drop these on it:{" "}
        {DRAGGABLE_ELEMENTS.map((thing) => (
          <a
            key={thing}
            className="host-thing"
            href={`#${thing}`}
            onDragStart={({ dataTransfer }) => dataTransfer.setData("text/plain", thing)}
          >
            {thing}
          </a>
        ))}
      </p>
      <form className="host-choices">
        <Choice label="Width" options={WIDTHS} value={width} onChange={setWidth} />
        <Choice label="Scale" options={SCALES} value={transformScale} onChange={setScale} />
        <Switch label="Bounded" isOn={isBounded} onChange={setBounded} />
        <Switch label="Overlapping" isOn={overlappingWidgets} onChange={setOverlapping} />
      </form>
      <div className="host-own-grid" style={{ zoom: transformScale }}>
        <ResponsiveDashboardGridLayout
          width={Number(width)}
          breakpoints={{ narrow: 0, middle: 500, wide: 800 }}
          cols={{ narrow: 4, middle: 6, wide: 10 }}
          layouts={storedLayouts}
          rowHeight={50}
          maxRows={8}
          isBounded={isBounded}
          overlappingWidgets={overlappingWidgets}
          transformScale={Number(transformScale)}
          draggableCancel="input"
          resizeHandle={<span className="host-handle">◢</span>}
          isDroppable
          droppingItem={{ w: 2, h: 1 }}
          onDrop={insertDroppedElement}
          onBreakpointChange={setBreakpoint}
          onLayoutChange={(layout) => setLayoutText(describeLayout(layout))}
        >
          {cells.map((title) => (
            <label key={title} className="host-widget">
              {title} <input size={4} />
            </label>
          ))}
        </ResponsiveDashboardGridLayout>
      </div>
      <p className="host-calls">
        {breakpoint}: {layoutText}
      </p>
    </section>
  );
}

function describeLayout(layout: GridItems): string {
  return layout.map(({ i, x, y, w, h }) => `${i} ${x},${y} ${w}×${h}`).join("; ");
}
