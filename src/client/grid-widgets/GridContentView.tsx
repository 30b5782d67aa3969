import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { runWhenIdle } from "../../shared/ui/runWhenIdle.ts";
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
    grid.measureText = createTextMeasurer();
  });
  useEffect(() => {
    runWhenIdle(() => {
      grid.measuresAllRows = true;
    });
  }, [grid]);
  useEffect(() => {
    // Until the page's font has loaded, texts are measured in another font. Measure them again afterwards.
    const measureAgain = () => {
      grid.measureText = createTextMeasurer();
    };
    document.fonts.addEventListener("loadingdone", measureAgain);
    return () => document.fonts.removeEventListener("loadingdone", measureAgain);
  }, [grid]);
  return <GridView grid={grid} />;
}
