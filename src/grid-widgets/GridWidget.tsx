import { observer } from "mobx-react-lite";
import { useState } from "react";
import { measureOnCanvas } from "../charts/canvasMeasure.ts";
import { fontOf } from "../charts/text.ts";
import type { WidgetContentProps } from "../widgets/widgetViews.ts";
import { type MeasureText, measureByCharacter } from "./columns/columnWidths.ts";
import { GridContainer } from "./GridContainer.ts";
import { GridView } from "./GridView.tsx";

const CELL_FONT = fontOf("Helvetica, Arial, sans-serif", 11);

/** The rows of a widget's figures. */
export const GridWidget = observer(function GridWidget({ widget, host }: WidgetContentProps) {
  return <GridOfWidget key={widget.recordId} widget={widget} host={host} />;
});

function GridOfWidget({ widget, host }: WidgetContentProps) {
  const grid = host.contentOf(widget, GridContainer);
  useState(() => {
    grid.measure = measureCells();
  });
  return <GridView grid={grid} />;
}

function measureCells(): MeasureText {
  const measure = measureOnCanvas();
  return measureByCharacter((text) => measure(text, CELL_FONT));
}
