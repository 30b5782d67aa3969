import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { ChartContent } from "../ChartContent.ts";
import { type GaugeFigure, readNumericGauge } from "./readNumericGauge.ts";
import "../../data-grid/cells/signs.css";
import "./numeric-gauge.css";

function HighlightIcon() {
  return <span className="fa" aria-hidden="true" />;
}

/**
 * With the number of letters, the style sheet calculates a text size at which the figure fits on one line.
 */
const createLengthProperty = ({ text }: GaugeFigure) =>
  ({ "--letters": text.length }) as CSSProperties;

function Change(change: GaugeFigure) {
  const { text, highlightClasses, comparedWith } = change;
  return (
    <span className={`change ${highlightClasses}`} style={createLengthProperty(change)}>
      <HighlightIcon />
      <span className={`chgvalue highlightColor ${highlightClasses}`}>{text}</span>
      {comparedWith && <span className="vsLast"> {comparedWith}</span>}
    </span>
  );
}

/** Shows a single value as a number, with the values that it is compared with. */
export const NumericGauge = observer(function NumericGauge({ widget, host }: WidgetContentProps) {
  const content = host.contentOf(widget, ChartContent);
  const isNew = host.features.hasFeature("numericGaugeUpdate");
  const gauge = readNumericGauge(content.chartOptions, isNew, host.locale);
  if (!gauge) return null;
  const { value, changes, previousValue } = gauge;
  return (
    <button
      type="button"
      className="numericGauge"
      onClick={({ currentTarget }) =>
        content.handleTap({ kind: "point", series: 0, index: 0, x: 0, y: 0 }, currentTarget)
      }
    >
      <span className="numeric-lines">
        <span className={`value ${value.highlightClasses}`} style={createLengthProperty(value)}>
          <HighlightIcon />
          <span className={`first highlightColor ${value.highlightClasses}`}>{value.text}</span>
        </span>
        {changes.map((change) => (
          <Change key={change.id} {...change} />
        ))}
        {previousValue && (
          <span
            className={`second highlightColor ${previousValue.highlightClasses}`}
            style={createLengthProperty(previousValue)}
          >
            {previousValue.text}
          </span>
        )}
      </span>
    </button>
  );
});
