import { observer } from "mobx-react-lite";
import { useLayoutEffect, useRef, useState } from "react";
import { Chart, type DrawingInput } from "../../shared/charts/Chart.ts";
import type { TapTarget } from "../../shared/charts/scene.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { getTextScale } from "../../shared/ui/textScale.ts";
import type { WidgetContentProps } from "../widgets/widgetViews.ts";
import { ChartContent } from "./ChartContent.ts";
import { ChartFiguresView } from "./ChartFiguresView.tsx";
import { ChartLegendView } from "./ChartLegendView.tsx";
import "./chart-content.css";

/** The area around a tapped point that its panel must not cover, in pixels. */
const POINT_IN_VIEW = { aside: 20, above: 8, below: 38 };

/** Error 19 means that an axis has too many ticks. Our chart engine leaves out ticks instead. */
function describeFailure(error: unknown, texts: Texts): string {
  return /error #19\b/i.test(String(error))
    ? texts.CHART_ERROR_PAGE_SIZE
    : texts.CHART_ERROR_GENERIC;
}

/** Returns an error if the server's data can't be drawn. */
function tryToGetDrawing(content: ChartContent): {
  drawing?: DrawingInput | undefined;
  error?: unknown;
} {
  try {
    return { drawing: content.drawingInput };
  } catch (error) {
    return { error };
  }
}

export const ChartContentView = observer(function ChartContentView({
  widget,
  host,
}: WidgetContentProps) {
  const content = host.contentOf(widget, ChartContent);
  const area = useRef<HTMLDivElement>(null);
  const chart = useRef<Chart>(undefined);
  const [drawError, setDrawError] = useState<unknown>();
  const { drawing, error = drawError } = tryToGetDrawing(content);

  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    const place = (target: TapTarget) => {
      const { left, top } = element.getBoundingClientRect();
      const { enlargementFactor } = content;
      const [x, y] =
        "x" in target ? [target.x * enlargementFactor, target.y * enlargementFactor] : [0, 0];
      const { aside, above, below } = POINT_IN_VIEW;
      return {
        x: left + x - aside,
        y: top + y - above,
        width: 2 * aside,
        height: above + below,
      };
    };
    const handlers = {
      tap: (target: TapTarget) => content.handleTap(target, place(target)),
      select: content.selectDatesOrArea,
    };
    const made = new Chart(element, handlers, content.savedScene);
    // Screen readers use the label of the surrounding element instead.
    made.element.ariaHidden = "true";
    chart.current = made;
    const measure = () => {
      content.resize(element.clientWidth, element.clientHeight, getTextScale());
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => {
      observer.disconnect();
      content.saveScene(made.scene);
      made.destroy();
    };
  }, [content]);

  useLayoutEffect(() => {
    const made = chart.current;
    if (!drawing || !made) return;
    const { enlargementFactor } = content;
    made.element.style.setProperty(
      "--enlargement",
      enlargementFactor === 1 ? "none" : `${enlargementFactor}`,
    );
    try {
      made.draw(drawing);
      setDrawError(undefined);
    } catch (thrown) {
      setDrawError(thrown);
    }
  }, [content, drawing]);

  return (
    <div className="chart-content">
      <div
        className={
          content.hasRoomForLegendBeside ? "chart-with-legend beside" : "chart-with-legend"
        }
      >
        <div
          ref={area}
          className="orvane-chart"
          data-item-id="chart"
          role="img"
          aria-label={content.accessibleName}
          // After a failure, the element is hidden, not removed, because the next drawing needs its size.
          style={{ visibility: error === undefined ? "inherit" : "hidden" }}
        >
          {content.isEmpty && <div className="chart-message">{host.texts.NO_DATA_AVAILABLE}</div>}
        </div>
        {error === undefined && content.hasFigures && (
          <ChartFiguresView content={content} texts={host.texts} drawing={area} />
        )}
        {error === undefined && <ChartLegendView content={content} />}
      </div>
      {error !== undefined && (
        <div className="chart-message chart-error-msg">{describeFailure(error, host.texts)}</div>
      )}
    </div>
  );
});
