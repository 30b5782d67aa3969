import { stackingOf } from "./preparation/withSeries.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** What a page gives a chart, in pixels. */
export interface Room {
  readonly width: number;
  readonly height: number;
  /** How much larger than usual the user wants text. */
  readonly textScale: number;
}

interface Needs {
  /** Letters grow with the user's size of text as long as the chart keeps this much room. */
  readonly least: Omit<Room, "textScale">;
  /** In more room than this, they grow along with the chart. */
  readonly ample: Omit<Room, "textScale">;
}

export const CHART_NEEDS: Needs = {
  least: { width: 240, height: 140 },
  ample: { width: 840, height: 380 },
};
/** One value needs less. */
export const GAUGE_NEEDS: Needs = {
  least: { width: 110, height: 70 },
  ample: { width: 480, height: 270 },
};

const MOST_BY_ROOM = 2;

/** Pixels that a member takes along its axis where its name shows. */
const NAME_PX = { below: 38, belowInGroup: 106, beside: 17 };
/** And where all of its columns do, or the figures at them. */
const COLUMN_PX = 5;
const FIGURE_PX = { first: 64, further: 20 };
/** Beside the members, for the other axis. */
const AXIS_PX = 50;

function hasFigures({ series = [], plotOptions }: WidgetChart): boolean {
  const all = [plotOptions?.series, ...series];
  return all.flatMap((one) => one?.dataLabels ?? []).some(({ enabled }) => enabled);
}

/** How long the axis of the members is when none of them is left out, and none of their figures. */
function lengthFor(chart: WidgetChart): number {
  const { series = [], xAxis: [axis] = [] } = chart;
  const count = series.length;
  const isLying = chart.chart?.inverted === true;
  const name = axis?.groupedCategories ? NAME_PX.belowInGroup : NAME_PX.below;
  const sizes = [isLying ? NAME_PX.beside : name, COLUMN_PX * count];
  let members = axis?.categories?.length ?? 0;
  if (hasFigures(chart)) {
    // Those inside of stacks need all the room that there is.
    if (count > 1 && series.some((one) => stackingOf(one, chart))) return Number.POSITIVE_INFINITY;
    members = Math.max(members, ...series.map(({ data = [] }) => data.length));
    sizes.push(FIGURE_PX.further * count, isLying ? 0 : FIGURE_PX.first);
  }
  return members * Math.max(...sizes) + AXIS_PX;
}

/**
 * How much larger than usual a chart is drawn: for people who need large letters, and where it has the
 * screen to itself, as those who are shown it there often sit far away. That must hide nothing.
 */
export function enlargementIn(room: Room, { least, ample }: Needs, chart: WidgetChart): number {
  const timesIn = ({ width, height }: Needs["least"]) =>
    Math.min(room.width / width, room.height / height);
  const along = chart.chart?.inverted ? room.height : room.width;
  const byRoom = Math.min(timesIn(ample), along / lengthFor(chart), MOST_BY_ROOM);
  const byText = Math.min(room.textScale, timesIn(least));
  return Math.max(byRoom, byText, 1);
}
