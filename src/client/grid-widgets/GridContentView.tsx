import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { whenIdle } from "../../shared/ui/whenIdle.ts";
import { createTextMeasurer } from "../data-grid/columns/createTextMeasurer.ts";
import { GridView } from "../data-grid/GridView.tsx";
import type { WidgetContentProps } from "../widgets/widgetViews.ts";
import { GridContent } from "./GridContent.ts";

export const GridContentView = observer(function GridContentView({
  widget,
  host,
}: WidgetContentProps) {
  return <GridOfWidget key={widget.recordId} widget={widget} host={host} />;
});

function GridOfWidget({ widget, host }: WidgetContentProps) {
  const grid = host.contentOf(widget, GridContent);
  useState(() => {
    grid.measure = createTextMeasurer();
  });
  useEffect(() => {
    whenIdle(() => {
      grid.measuresAll = true;
    });
  }, [grid]);
  useEffect(() => {
    // Until the font has loaded, texts are measured in another one. Measure them again then.
    const measureAnew = () => {
      grid.measure = createTextMeasurer();
    };
    document.fonts.addEventListener("loadingdone", measureAnew);
    return () => document.fonts.removeEventListener("loadingdone", measureAnew);
  }, [grid]);
  return <GridView grid={grid} />;
}
