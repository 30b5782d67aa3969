import { formatBriefly, formatValue } from "../../company/measures.ts";
import { calculateMeasure } from "../../company/query.ts";
import { getDateLabels, getEarlierDateLabel } from "../dates/dateLabels.ts";
import { getArrowStyle } from "../gridRecords.ts";
import { calculateChange, findChangeColor, formatChange } from "../grids/columns.ts";
import { queryTotal, type WidgetView } from "../WidgetView.ts";
import { roundValue } from "./chartParts.ts";
import { hasHorizontalBars } from "./memberCharts.ts";

/** Shows one value on a scale. Clients can also show it as a number, with the value of the year before. */
export function makeGaugeChart(view: WidgetView) {
  const { widget, measures, range, rangeBefore } = view;
  const [measure] = measures;
  const dates = getDateLabels(view);
  const { row } = queryTotal(view, [range, rangeBefore]);
  const now = calculateMeasure(row, measure);
  const before = calculateMeasure(row, measure, 1);
  const changeValue = calculateChange(now, before, measure.unit === "percent");
  const changeColor = findChangeColor(changeValue, measure);
  const color = widget.scale ? findScaleColor(now, widget.scale) : changeColor;
  const changeText = formatChange(changeValue, measure.unit === "percent" ? " points" : "%");
  const [min, , , max] = widget.scale ?? [0, 0, 0, Number((now * 1.5).toPrecision(1))];
  const text = formatBriefly(now, measure);
  const textBefore = formatBriefly(before, measure);
  const type = findSeriesType(view);
  return {
    ...(type === "column" && { chart: { inverted: hasHorizontalBars(view) } }),
    yAxis: [{ min, max }],
    series: [
      {
        type,
        seriesId: `this_${measure.id}`,
        name: measure.name,
        dataLabels: { enabled: true },
        data: [
          {
            y: roundValue(Math.min(Math.max(now, min), max), measure),
            uncappedY: roundValue(now, measure),
            dataLabelString: text,
            description: [
              measure.name,
              "",
              `${dates.now}: ${formatValue(now, measure.unit)}`,
              `${dates.before}: ${formatValue(before, measure.unit)}`,
              `Change: ${changeText}`,
            ].join("<br />"),
            ...(color && { color }),
            // Older and newer clients show the number from different fields.
            thisValue: changeText,
            lastValue: textBefore,
            changeValue: `vs. ${getEarlierDateLabel(view)}`,
            firstValue: changeText,
            firstHighlightClass: `tabstyle-${getArrowStyle(measure)}`,
            ...(changeColor && { firstHighlightColor: changeColor }),
            secondValue: textBefore,
          },
        ],
      },
    ],
  };
}

/** Returns the colour of the part of the scale that contains the value. */
function findScaleColor(value: number, [, yellow, green]: readonly number[]): string {
  if (value >= (green ?? 0)) return "green";
  return value >= (yellow ?? 0) ? "yellow" : "red";
}

/** A linear scale is drawn as a chart with a single column. */
function findSeriesType({ widget }: WidgetView): string {
  const { chartSeriesType, isSolid } = widget.properties ?? {};
  if (chartSeriesType === "linear") return "column";
  return isSolid ? "solidgauge" : "gauge";
}

/**
 * Returns the red, yellow and green parts of the scale. For a gauge without a scale, the empty object removes
 * earlier parts in the client.
 */
export function describeColoredRanges({ widget }: WidgetView) {
  if (!widget.scale) return widget.type === "gauge" ? {} : undefined;
  const [min, yellow, green, max] = widget.scale;
  return {
    red: { display: true, min, max: yellow },
    yellow: { display: true, min: yellow, max: green },
    green: { display: true, min: green, max },
  };
}
