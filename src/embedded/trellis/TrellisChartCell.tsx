import { type RefObject, useEffect, useRef } from "react";
import { sanitizeStyle } from "../../shared/grid-cells/sanitizeStyle.ts";
import { classNames } from "../../shared/ui/classNames.ts";
import type { WidgetRecord } from "../host/hostPage.ts";
import { CellChart } from "./CellChart.ts";
import type { TrellisSettings } from "./readTrellisSettings.ts";
import type { TaskQueue } from "./TaskQueue.ts";
import type { TrellisCell } from "./trellisCells.ts";

type Props = {
  cell: TrellisCell;
  settings: TrellisSettings;
  chartType: string;
  widgetRecord: WidgetRecord;
  widgetContainer: unknown;
  gridRef: RefObject<HTMLElement | null>;
  taskQueue: TaskQueue;
};

/** One of the small charts, with its title above. */
export function TrellisChartCell(props: Props) {
  const { cell, settings, chartType, widgetRecord, widgetContainer, gridRef, taskQueue } = props;
  const { gridRow, gridCol, title, chartConfig } = cell;
  const { spacing, hasBorder, headerStyle, hasMatchingCategories } = settings;
  const container = useRef<HTMLDivElement>(null);
  const chart = useRef<CellChart>(undefined);
  useEffect(() => {
    const { current: element } = container;
    if (!element) return;
    const measureHeight = () => {
      const titleHeight = element.previousElementSibling?.scrollHeight ?? 0;
      return Math.floor(element.clientHeight - titleHeight / 2 - spacing);
    };
    const newChart = new CellChart(
      {
        type: chartType,
        element,
        measureHeight,
        widgetRecord,
        widgetContainer,
        trellisGridContainerRef: gridRef,
        enableMatchingCategories: hasMatchingCategories,
      },
      taskQueue,
    );
    chart.current = newChart;
    const observer = new ResizeObserver(() => newChart.scheduleDraw());
    observer.observe(element);
    return () => {
      observer.disconnect();
      newChart.destroy();
    };
  }, [
    chartType,
    widgetRecord,
    widgetContainer,
    gridRef,
    taskQueue,
    spacing,
    hasMatchingCategories,
  ]);
  // Must run after the effect above, which may have created a new chart.
  useEffect(() => chart.current?.showData(chartConfig));

  return (
    <div className="trellis-grid-item" style={{ gridRow, gridColumn: gridCol }}>
      <div className={classNames("trellis-grid-cell", hasBorder && "trellis-grid-item-inner")}>
        {title && (
          <div
            ref={(element) => {
              if (element) element.style.cssText = sanitizeStyle(headerStyle);
            }}
            className="trellis-grid-item-title"
            title={title}
          >
            {title}
          </div>
        )}
        <div ref={container} className="trellis-chart-cell embedded-hosted" />
      </div>
    </div>
  );
}
