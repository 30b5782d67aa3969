import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import type { TextStyle } from "../../shared/charts/options.ts";
import { TruncatedName } from "../../shared/ui/TruncatedName.tsx";
import type { ChartContent } from "./ChartContent.ts";
import type { LegendEntry } from "./legend.ts";
import "./chart-legend.css";

const HIDDEN_COLOR = "#ccc";

function getSwatch({ color, highlightColors, isHidden }: LegendEntry, hiddenColor: string): string {
  if (isHidden) return hiddenColor;
  if (!highlightColors) return color;
  return `linear-gradient(135deg, ${highlightColors.red} 50%, ${highlightColors.green} 51%)`;
}

/** Converts the server's text size from pixels to `rem`, so that it grows with the user's text size. */
function getTextStyle({ color, fontFamily, fontSize, fontWeight }: TextStyle = {}): CSSProperties {
  const size = Number.parseFloat(String(fontSize));
  return {
    color,
    fontFamily,
    fontWeight,
    fontSize: size > 0 ? `calc(${size}rem / 16)` : undefined,
  };
}

/** Lists the names of the series. A tap on a name hides or shows its series. */
export const ChartLegendView = observer(function ChartLegendView({
  content,
}: {
  content: ChartContent;
}) {
  const { legend, canTapLegend } = content;
  if (legend.length === 0) return null;
  const { itemStyle, itemHiddenStyle } = content.chartOptions.legend ?? {};
  return (
    <div className="chart-legend-container" data-item-id="chartLegend">
      <div className="legendBox">
        {legend.map((entry) => (
          <button
            key={`${entry.series} ${entry.point}`}
            type="button"
            className="legendItem"
            aria-label={entry.name}
            aria-pressed={!entry.isHidden}
            disabled={!canTapLegend}
            style={{
              ...getTextStyle(entry.isHidden ? itemHiddenStyle : itemStyle),
              ...(entry.isFocused && { fontWeight: "bold" }),
            }}
            onClick={() => content.toggleSeriesVisibility(entry.series, entry.point)}
          >
            <span
              className="legendSymbol"
              style={{ background: getSwatch(entry, itemHiddenStyle?.color ?? HIDDEN_COLOR) }}
            />
            <TruncatedName name={entry.name} className="legendName" />
          </button>
        ))}
      </div>
    </div>
  );
});
