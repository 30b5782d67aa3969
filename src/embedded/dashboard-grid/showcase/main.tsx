import { createRoot } from "react-dom/client";
import { calculateCurrentBreakpoint } from "../breakpoints.ts";
import { WidgetGrid } from "../WidgetGrid.tsx";

const configs = [{ name: "mobile", breakpoint: 0, cols: 4, rowHeight: 60, margin: { x: 8, y: 8 } }];
const widgets = ["Sales", "Margin"].map((renderable, x) => ({
  key: renderable,
  renderable,
  layouts: [{ breakpointName: "mobile", position: { x, y: 0 } }],
}));

const root = document.querySelector("#root");
const config = calculateCurrentBreakpoint(configs, 800);
if (root && config) {
  createRoot(root).render(<WidgetGrid config={config} width={800} widgets={widgets} />);
}
