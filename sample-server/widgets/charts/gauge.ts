import { formatBriefly, formatValue } from "../../company/measures.ts";
import { valueIn } from "../../company/query.ts";
import { nameBefore, nameDates } from "../dates/nameDates.ts";
import { change, formatChange, rateChange } from "../grids/columns.ts";
import { arrowFor } from "../records.ts";
import { askForAll, type WidgetView } from "../view.ts";
import { roundValue } from "./chartParts.ts";
import { isInverted } from "./memberCharts.ts";

/** Shows one value on a scale. Clients can also show it as a number, with the value of the year before. */
export function drawGauge(view: WidgetView) {
  const { widget, measures, range, rangeBefore } = view;
  const [measure] = measures;
  const dates = nameDates(view);
  const { row } = askForAll(view, [range, rangeBefore]);
  const now = valueIn(row, measure);
  const before = valueIn(row, measure, 1);
  const changed = change(now, before, measure.unit === "percent");
  const changeColor = rateChange(changed, measure);
  const color = widget.scale ? rateValue(now, widget.scale) : changeColor;
  const changeText = formatChange(changed, measure.unit === "percent" ? " points" : "%");
  const [min, , , max] = widget.scale ?? [0, 0, 0, Number((now * 1.5).toPrecision(1))];
  const text = formatBriefly(now, measure);
  const textBefore = formatBriefly(before, measure);
  const type = readType(view);
  return {
    ...(type === "column" && { chart: { inverted: isInverted(view) } }),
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
            changeValue: `vs. ${nameBefore(view)}`,
            firstValue: changeText,
            firstHighlightClass: `tabstyle-${arrowFor(measure)}`,
            ...(changeColor && { firstHighlightColor: changeColor }),
            secondValue: textBefore,
          },
        ],
      },
    ],
  };
}

/** Returns the colour of the part of the scale that contains the value. */
function rateValue(value: number, [, yellow, green]: readonly number[]): string {
  if (value >= (green ?? 0)) return "green";
  return value >= (yellow ?? 0) ? "yellow" : "red";
}

/** A linear scale is drawn as a chart with a single column. */
function readType({ widget }: WidgetView): string {
  const { chartSeriesType, isSolid } = widget.properties ?? {};
  if (chartSeriesType === "linear") return "column";
  return isSolid ? "solidgauge" : "gauge";
}

/**
 * Returns the red, yellow and green parts of the scale. For a gauge without a scale, the empty object removes
 * earlier parts in the client.
 */
export function describeRanges({ widget }: WidgetView) {
  if (!widget.scale) return widget.type === "gauge" ? {} : undefined;
  const [min, yellow, green, max] = widget.scale;
  return {
    red: { display: true, min, max: yellow },
    yellow: { display: true, min: yellow, max: green },
    green: { display: true, min: green, max },
  };
}
