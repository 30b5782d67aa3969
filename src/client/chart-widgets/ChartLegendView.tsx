import { observer } from "mobx-react-lite";
import type { ChartContent } from "./ChartContent.ts";
import type { LegendEntry } from "./legend.ts";
import "./chart-legend.css";

const HIDDEN_COLOR = "#ccc";

function swatchOf({ color, highlight, isHidden }: LegendEntry, hiddenColor: string): string {
  if (isHidden) return hiddenColor;
  if (!highlight) return color;
  return `linear-gradient(135deg, ${highlight.red} 50%, ${highlight.green} 51%)`;
}

/** Names the series. A tap on a name switches its series off and on. */
export const ChartLegendView = observer(function ChartLegendView({
  content,
}: {
  content: ChartContent;
}) {
  const { legend, hasLegendTaps } = content;
  if (legend.length === 0) return null;
  const { itemStyle, itemHiddenStyle } = content.options.legend ?? {};
  return (
    <div className="chart-legend-container" data-item-id="chartLegend">
      <div className="legendBox">
        {legend.map((entry) => (
          <button
            key={`${entry.series} ${entry.point}`}
            type="button"
            className="legendItem"
            aria-pressed={!entry.isHidden}
            disabled={!hasLegendTaps}
            style={{
              color: (entry.isHidden ? itemHiddenStyle : itemStyle)?.color,
              fontWeight: entry.isFocused ? "bold" : undefined,
            }}
            onClick={() => content.toggleSeriesVisibility(entry.series, entry.point)}
          >
            <span
              className="legendSymbol"
              style={{ background: swatchOf(entry, itemHiddenStyle?.color ?? HIDDEN_COLOR) }}
            />
            <span className="legendName">{entry.name}</span>
          </button>
        ))}
      </div>
    </div>
  );
});
