import type { Dimension } from "../../company/dimensions.ts";
import { formatValue, type Measure } from "../../company/measures.ts";
import { calculateMeasure } from "../../company/query.ts";
import type { WidgetView } from "../WidgetView.ts";
import { listLargestFirst, roundValue } from "./chartParts.ts";

/** Shows each member as a point. Two measures determine its position, and a third one its colour. */
export function makeScattergram(view: WidgetView, by: Dimension) {
  return view.widget.properties?.chartSeriesType === "block"
    ? makeBlockChart(view, by)
    : makePointChart(view, by);
}

function makePointChart(view: WidgetView, by: Dimension) {
  const { measures, range, widget } = view;
  const [first, second = first, third] = measures;
  const members = listLargestFirst(view, by, [range]);
  return {
    chart: { type: "scatter" },
    xAxis: [{ title: { text: first.name } }],
    yAxis: [{ title: { text: second.name } }],
    series: [
      {
        type: "scatter",
        seriesId: "members",
        name: by.name,
        dataLabels: {
          enabled: widget.properties?.enableChartNameLabels === true,
          format: "{point.name}",
          color: "#3c4a54",
        },
        data: members.flatMap(({ member, row }) => {
          const x = roundValue(calculateMeasure(row, first), first);
          const y = roundValue(calculateMeasure(row, second), second);
          if (x === null || y === null) return [];
          const values = measures.map(
            (measure) =>
              `${measure.name}: ${formatValue(calculateMeasure(row, measure), measure.unit)}`,
          );
          return [
            {
              x,
              y,
              name: member.name,
              hostCode: member.hostCode,
              ...(third && { colorValue: roundValue(calculateMeasure(row, third), third) }),
              // Clients recognise the lines with measures by their colons.
              description: [member.hostCode, member.name, by.name, ...values].join("<br />"),
            },
          ];
        }),
      },
    ],
    ...(third && {
      colorAxis: { stops: ["#EF2F41", "#FFC700", "#66CC66"], title: { text: third.name } },
    }),
  };
}

const COLUMNS = 16;
const ROWS = 10;
/**
 * The share of the values that is ignored at each end. Otherwise, a few extreme members would force all
 * others into one block.
 */
const IGNORED_SHARE = 0.02;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** Divides the range that contains nearly all values into equal steps. It starts at a round number. */
function divideIntoSteps(
  values: readonly number[],
  steps: number,
): { first: number; step: number } {
  const sorted = values.toSorted((one, other) => one - other);
  const at = (share: number) => sorted[Math.round(share * (sorted.length - 1))] ?? 0;
  const exactStep = (at(1 - IGNORED_SHARE) - at(IGNORED_SHARE)) / (steps - 1) || 1;
  const power = 10 ** Math.floor(Math.log10(exactStep));
  const step = Math.ceil(exactStep / power) * power;
  return { first: Math.floor(at(IGNORED_SHARE) / step) * step, step };
}

/** Divides the chart into blocks, and shows how many members are in each. */
function makeBlockChart(view: WidgetView, by: Dimension) {
  const { measures, range } = view;
  const [first, second = first] = measures;
  const points = listLargestFirst(view, by, [range])
    .map(
      ({ row }): Point => ({ x: calculateMeasure(row, first), y: calculateMeasure(row, second) }),
    )
    .filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y));
  const [xSteps, ySteps] = [
    divideIntoSteps(
      points.map(({ x }) => x),
      COLUMNS,
    ),
    divideIntoSteps(
      points.map(({ y }) => y),
      ROWS,
    ),
  ];
  const counts = new Map<string, number>();
  for (const { x, y } of points) {
    const column = Math.floor((x - xSteps.first) / xSteps.step);
    const row = Math.floor((y - ySteps.first) / ySteps.step);
    if (column < 0 || column >= COLUMNS || row < 0 || row >= ROWS) continue;
    counts.set(`${column} ${row}`, (counts.get(`${column} ${row}`) ?? 0) + 1);
  }
  const data = Array.from(counts, ([key, count]) => {
    const [column = 0, row = 0] = key.split(" ").map(Number);
    const [xmin, ymin] = [xSteps.first + column * xSteps.step, ySteps.first + row * ySteps.step];
    const [xmax, ymax] = [xmin + xSteps.step, ymin + ySteps.step];
    const describeRange = (measure: Measure, from: number, to: number) =>
      `${measure.name}: ${formatValue(from, measure.unit)} to ${formatValue(to, measure.unit)}`;
    const name = `${count} ${by.name}${count === 1 ? "" : "s"}`;
    return {
      xmin,
      xmax,
      ymin,
      ymax,
      name,
      colorValue: count,
      isHostCodePersistent: false,
      description: [describeRange(first, xmin, xmax), describeRange(second, ymin, ymax)].join(
        "<br />",
      ),
    };
  });
  return {
    chart: { type: "orvaneBlock" },
    xAxis: [{ title: { text: first.name } }],
    yAxis: [{ title: { text: second.name } }],
    series: [
      {
        type: "orvaneBlock",
        seriesId: "members",
        name: by.name,
        dataLabels: { enabled: true, format: "{point.colorValue}" },
        data,
      },
    ],
    colorAxis: { min: 0, stops: ["#E3EEF9", "#61BDF2", "#1D3F66"], title: { text: `${by.name}s` } },
  };
}
