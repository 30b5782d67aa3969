import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { WidgetGrid } from "../../../shared/dashboard-grid/WidgetGrid.tsx";
import { readTextScale } from "../../../shared/ui/textScale.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { GridLayout } from "./GridLayout.ts";

type Props = {
  layout: GridLayout;
  widgets: readonly Widget[];
  /** Of the grid. */
  width: number;
  /** The grid of the dashboard itself, not one in a tab. */
  isRoot?: boolean;
  drawCell: (widget: Widget, number: number) => ReactNode;
};

/** The grid of a dashboard or of one tab, with each widget where it stands at the present width. */
export const WidgetCells = observer(function WidgetCells(props: Props) {
  const { layout, widgets, width, isRoot = false, drawCell } = props;
  const { breakpoint } = layout;
  const config = { ...breakpoint, rowHeight: (breakpoint.rowHeight ?? 1) * rowGrowth() };
  const entries = widgets.map((widget, index) => {
    const { cells, zIndex } = layout.placeOf(widget);
    return {
      key: widget.recordId,
      renderable: drawCell(widget, index),
      layouts: cells,
      zIndex,
      isHidden: layout.isHidden(widget),
    };
  });
  return <WidgetGrid config={config} width={width} widgets={entries} isRoot={isRoot} />;
});

/** Large text takes more lines. Charts grow less than it, and are to be seen as a whole. */
const SHARE_OF_TEXT_GROWTH = 0.75;

function rowGrowth(): number {
  return 1 + (readTextScale() - 1) * SHARE_OF_TEXT_GROWTH;
}
