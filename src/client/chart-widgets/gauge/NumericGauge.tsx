import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { ChartContent } from "../ChartContent.ts";
import { type NumericBlock, readNumericGauge } from "./readNumericGauge.ts";
import "../../data-grid/cells/signs.css";
import "./numeric-gauge.css";

function Sign() {
  return <span className="fa" aria-hidden="true" />;
}

/**
 * With the number of letters, the style sheet calculates a text size at which the figure fits on one line.
 */
const lettersOf = ({ text }: NumericBlock) => ({ "--letters": text.length }) as CSSProperties;

function Change(change: NumericBlock) {
  const { text, marks, versus } = change;
  return (
    <span className={`change ${marks}`} style={lettersOf(change)}>
      <Sign />
      <span className={`chgvalue highlightColor ${marks}`}>{text}</span>
      {versus && <span className="vsLast"> {versus}</span>}
    </span>
  );
}

/** Shows a single value as a number, with the values that it is compared with. */
export const NumericGauge = observer(function NumericGauge({ widget, host }: WidgetContentProps) {
  const content = host.contentOf(widget, ChartContent);
  const isNew = host.features.hasFeature("numericGaugeUpdate");
  const gauge = readNumericGauge(content.options, isNew, host.locale);
  if (!gauge) return null;
  const { value, changes, before } = gauge;
  return (
    <button
      type="button"
      className="numericGauge"
      onClick={({ currentTarget }) =>
        content.tap({ kind: "point", series: 0, index: 0, x: 0, y: 0 }, currentTarget)
      }
    >
      <span className="numeric-lines">
        <span className={`value ${value.marks}`} style={lettersOf(value)}>
          <Sign />
          <span className={`first highlightColor ${value.marks}`}>{value.text}</span>
        </span>
        {changes.map((change) => (
          <Change key={change.id} {...change} />
        ))}
        {before && (
          <span className={`second highlightColor ${before.marks}`} style={lettersOf(before)}>
            {before.text}
          </span>
        )}
      </span>
    </button>
  );
});
