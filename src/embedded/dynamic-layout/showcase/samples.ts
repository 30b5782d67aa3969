import type { BreakpointConfig } from "../../../shared/dashboard-grid/breakpoints.ts";

const spacing = { margin: { x: 10, y: 10 }, containerPadding: { x: 10, y: 10 } };

export const configs: readonly BreakpointConfig[] = [
  { name: "mobile", breakpoint: 0, cols: 4, rowHeight: 40, ...spacing },
  { name: "tablet", breakpoint: 600, cols: 8, rowHeight: 40, ...spacing },
  { name: "desktop", breakpoint: 900, cols: 12, rowHeight: 40, maxWidth: 1200, ...spacing },
];

interface WidgetLayout {
  readonly breakpointName: string;
  readonly position: { readonly x: number; readonly y: number };
  readonly size: { readonly width: number; readonly height: number };
}

export interface SampleWidget {
  readonly key: string;
  readonly title: string;
  readonly layouts: readonly WidgetLayout[];
}

type Area = readonly [x: number, y: number, width: number, height: number];

function createSampleWidget(
  title: string,
  mobile: Area,
  tablet: Area,
  desktop: Area,
): SampleWidget {
  const layouts = Object.entries({ mobile, tablet, desktop }).map(
    ([breakpointName, [x, y, width, height]]) => ({
      breakpointName,
      position: { x, y },
      size: { width, height },
    }),
  );
  return { key: `widget-${title}`, title, layouts };
}

export const storeOverview: readonly SampleWidget[] = [
  createSampleWidget("Sales today", [0, 0, 2, 2], [0, 0, 4, 2], [0, 0, 3, 2]),
  createSampleWidget("Margin", [2, 0, 2, 2], [4, 0, 4, 2], [3, 0, 3, 2]),
  createSampleWidget("Sales by region", [0, 2, 4, 5], [0, 2, 5, 5], [0, 2, 6, 6]),
  createSampleWidget("Best stores", [0, 7, 4, 4], [5, 2, 3, 5], [6, 0, 6, 5]),
  createSampleWidget("Stock alerts", [0, 11, 4, 3], [0, 7, 8, 3], [6, 5, 6, 3]),
];

/** More widgets than any real dashboard has. */
export const manyWidgets: readonly SampleWidget[] = Array.from({ length: 300 }, (_, index) => {
  const areaIn = (columns: number): Area => [index % columns, Math.floor(index / columns), 1, 1];
  return createSampleWidget(`${index + 1}`, areaIn(4), areaIn(8), areaIn(12));
});
