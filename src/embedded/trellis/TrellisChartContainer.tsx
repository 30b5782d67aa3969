import { memo, useDeferredValue, useLayoutEffect, useMemo, useRef, useState } from "react";
import { isObject, toObject } from "../../shared/core/json.ts";
import { classNames } from "../../shared/ui/classNames.ts";
import { useAppState } from "../host/AppState.tsx";
import type { WidgetRecord } from "../host/hostPage.ts";
import { onAnswerApplied } from "../host/widgets.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { createGridTemplate } from "./createGridTemplate.ts";
import { readTrellisSettings } from "./readTrellisSettings.ts";
import { TaskQueue } from "./TaskQueue.ts";
import { TrellisChartCell } from "./TrellisChartCell.tsx";
import { TrellisLegend } from "./TrellisLegend.tsx";
import { createTrellisCells } from "./trellisCells.ts";
import "./trellis.css";

type Props = {
  widgetRecord: WidgetRecord;
  /** The type of the charts that the page creates for the cells, such as "compchart". */
  chartType: string;
  /** The page's own frame around the widget, which its charts need. */
  widgetContainer?: unknown;
};

/** Shows the data of a widget as a matrix of small charts. */
export function TrellisChartContainer({ widgetRecord, ...others }: Props) {
  const texts = useEmbeddedTexts();
  const { dashboardRecord } = useAppState();
  const [answerCount, setAnswerCount] = useState(0);
  useLayoutEffect(
    () => onAnswerApplied(widgetRecord, () => setAnswerCount((count) => count + 1)),
    [widgetRecord],
  );
  // Deferred, because many charts change at once, and the rest of the page needn't wait for them.
  const { trellisChart, properties } = useDeferredValue(
    useMemo(() => readTrellisData(widgetRecord, answerCount), [widgetRecord, answerCount]),
  );
  if (!isObject(trellisChart)) return <p>{texts.TRELLIS_DATA_MISSING}</p>;
  const id = String(widgetRecord.get("id"));
  const layoutMode = dashboardRecord?.getPath("preferences.layoutMode");
  const isDynamic = layoutMode === "dynamic";
  return (
    <Trellis
      key={id}
      widgetRecord={widgetRecord}
      trellisChart={trellisChart}
      properties={properties}
      isDynamic={isDynamic}
      {...others}
    />
  );
}

/** `_answerCount` is only there so that `useMemo` reads the record again after each answer. */
function readTrellisData(record: WidgetRecord, _answerCount: number) {
  return {
    trellisChart: record.get("trellisChart"),
    properties: record.getProperties?.() ?? record.get("properties"),
  };
}

type TrellisProps = Props & {
  trellisChart: Readonly<Record<string, unknown>>;
  properties: unknown;
  /** Whether the dashboard has a dynamic layout. When this changes, all charts are created again. */
  isDynamic: boolean;
};

/** Memoised, so that it is not rendered again while its new data is deferred. */
const Trellis = memo(function Trellis(props: TrellisProps) {
  const { widgetRecord, trellisChart, properties, chartType, widgetContainer, isDynamic } = props;
  const gridRef = useRef<HTMLDivElement>(null);
  const [taskQueue] = useState(() => new TaskQueue());
  const { settings, template, cells, labels } = useMemo(() => {
    const settings = readTrellisSettings(trellisChart, toObject(properties));
    const template = createGridTemplate(settings);
    return { settings, template, ...createTrellisCells(trellisChart, settings, chartType) };
  }, [trellisChart, properties, chartType]);
  const { style, hasSharedLegend } = settings;
  return (
    <div
      ref={gridRef}
      className={classNames(
        "trellis-grid-container",
        style !== undefined && `trellis-grid-legend ${style}`,
      )}
      style={{
        gridTemplateColumns: template.columns,
        gridTemplateRows: template.rows,
        blockSize: `calc(100% - ${template.excessHeight}px)`,
      }}
    >
      {labels.map(({ gridRow, gridCol, side, text }) => (
        <div
          key={`${side} ${gridRow}`}
          className={classNames(
            "trellis-grid-yaxis-label-container",
            side === "right" && "trellis-grid-yaxis-label-container-right",
          )}
          style={{ gridRow, gridColumn: gridCol }}
        >
          <span className={`trellis-grid-yaxis-label trellis-grid-yaxis-label-${side}`}>
            {text}
          </span>
        </div>
      ))}
      {cells.map((cell) => (
        <TrellisChartCell
          key={`${isDynamic} ${cell.gridRow} ${cell.gridCol}`}
          cell={cell}
          settings={settings}
          chartType={chartType}
          widgetRecord={widgetRecord}
          widgetContainer={widgetContainer}
          gridRef={gridRef}
          taskQueue={taskQueue}
        />
      ))}
      {hasSharedLegend && (
        <div style={{ gridRow: settings.rows + 1, gridColumn: "1 / -1" }}>
          <TrellisLegend
            trellisLegend={trellisChart.sharedLegend}
            trellisMatrix={trellisChart.trellisMatrix}
          />
        </div>
      )}
    </div>
  );
});
