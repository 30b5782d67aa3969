import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { WidgetGrid } from "../../../shared/dashboard-grid/WidgetGrid.tsx";
import { getTextScale } from "../../../shared/ui/textScale.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { GridLayout } from "./GridLayout.ts";

type Props = {
  layout: GridLayout;
  widgets: readonly Widget[];
  /** In pixels. */
  width: number;
  /** Whether this is the grid of the dashboard itself, not one in a tab. */
  isRoot?: boolean;
  drawCell: (widget: Widget, number: number) => ReactNode;
};

/** Shows the grid of a dashboard or of one tab. */
export const WidgetCells = observer(function WidgetCells(props: Props) {
  const { layout, widgets, width, isRoot = false, drawCell } = props;
  const { currentBreakpoint } = layout;
  const config = {
    ...currentBreakpoint,
    rowHeight: (currentBreakpoint.rowHeight ?? 1) * rowHeightFactor(),
  };
  const entries = widgets.map((widget, index) => {
    const { positions, zIndex } = layout.placementOf(widget);
    return {
      key: widget.recordId,
      renderable: drawCell(widget, index),
      layouts: positions,
      zIndex,
      isHidden: layout.isHidden(widget),
    };
  });
  return <WidgetGrid config={config} width={width} widgets={entries} isRoot={isRoot} />;
});

/**
 * With text of twice the size, rows are 75 % higher. Texts need more lines, but charts must still fit on the
 * screen.
 */
const SHARE_OF_TEXT_GROWTH = 0.75;

function rowHeightFactor(): number {
  return 1 + (getTextScale() - 1) * SHARE_OF_TEXT_GROWTH;
}
