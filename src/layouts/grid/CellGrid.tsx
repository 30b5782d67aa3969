import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { classNames } from "../../ui/classNames.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { GridLayout } from "./GridLayout.ts";
import { placeCells } from "./placeCells.ts";
import "./cell-grid.css";

type Props = {
  layout: GridLayout;
  widgets: readonly Widget[];
  /** Of the grid. Before it is known, nothing is drawn at a wrong one. */
  width: number;
  drawCell: (widget: Widget, number: number) => ReactNode;
};

/** Widgets in their places on a free grid, where they may also lie over each other. */
export const CellGrid = observer(function CellGrid({ layout, widgets, width, drawCell }: Props) {
  if (width === 0) return null;
  const shown = widgets.filter((widget) => !layout.isHidden(widget));
  const { places, height } = placeCells(shown.map(layout.describeCell), layout.breakpoint, width);
  const isCovered = layout.filling.length > 0;
  return (
    <div className="embedded-grid-layout" style={{ inlineSize: width, blockSize: height }}>
      {widgets.map((widget, index) => {
        const place = places[shown.indexOf(widget)];
        const style = place && {
          marginInlineStart: place.left,
          marginBlockStart: place.top,
          inlineSize: place.width,
          blockSize: place.height,
          zIndex: Number(widget.properties?.zIndex) || 0,
        };
        return (
          <div
            key={widget.recordId}
            className={classNames("grid-place", isCovered && "grid-place-covered")}
            style={style}
            hidden={!place}
          >
            {drawCell(widget, index + 1)}
          </div>
        );
      })}
    </div>
  );
});
