import { stackingOf } from "./preparation/mapSeries.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** The room for a chart, in pixels. */
export interface AvailableSpace {
  readonly width: number;
  readonly height: number;
  /** The text size that the user has chosen. 1 is the usual size. */
  readonly textScale: number;
}

interface Needs {
  /** For users with larger text, the chart is enlarged until it has only this much room. */
  readonly least: Omit<AvailableSpace, "textScale">;
  /** In more room than this, the chart is enlarged for all users. */
  readonly ample: Omit<AvailableSpace, "textScale">;
}

export const CHART_NEEDS: Needs = {
  least: { width: 240, height: 140 },
  ample: { width: 840, height: 380 },
};
/** A single value needs less room. */
export const GAUGE_NEEDS: Needs = {
  least: { width: 110, height: 70 },
  ample: { width: 480, height: 270 },
};

const MAX_BY_SPACE = 2;

/** The length of the axis that each member needs to show its name: below columns, or beside bars. */
const NAME_PX = { below: 38, belowInGroup: 106, beside: 17 };
/** The length of the axis that a member needs for each of its columns, and for the figures above them. */
const COLUMN_PX = 5;
const FIGURE_PX = { first: 64, further: 20 };
/** The room that the value axis takes away from the member axis. */
const AXIS_PX = 50;

function hasDataLabels({ series = [], plotOptions }: WidgetChart): boolean {
  const all = [plotOptions?.series, ...series];
  return all.flatMap((one) => one?.dataLabels ?? []).some(({ enabled }) => enabled);
}

/** Returns how long the member axis must be to show all names and all figures. */
function minAxisLength(chart: WidgetChart): number {
  const { series = [], xAxis: [axis] = [] } = chart;
  const count = series.length;
  const isLying = chart.chart?.inverted === true;
  const name = axis?.groupedCategories ? NAME_PX.belowInGroup : NAME_PX.below;
  const sizes = [isLying ? NAME_PX.beside : name, COLUMN_PX * count];
  let members = axis?.categories?.length ?? 0;
  if (hasDataLabels(chart)) {
    // Figures in stacked columns need all available room. These charts are only enlarged for users with
    // larger text.
    if (count > 1 && series.some((one) => stackingOf(one, chart))) return Number.POSITIVE_INFINITY;
    members = Math.max(members, ...series.map(({ data = [] }) => data.length));
    sizes.push(FIGURE_PX.further * count, isLying ? 0 : FIGURE_PX.first);
  }
  return members * Math.max(...sizes) + AXIS_PX;
}

/**
 * Returns the scale at which a chart is drawn. Charts are enlarged for users with larger text, and on large
 * screens, which are often viewed from a distance. Names and figures must not disappear because of this.
 */
export function calculateEnlargement(
  room: AvailableSpace,
  { least, ample }: Needs,
  chart: WidgetChart,
): number {
  const timesIn = ({ width, height }: Needs["least"]) =>
    Math.min(room.width / width, room.height / height);
  const along = chart.chart?.inverted ? room.height : room.width;
  const byRoom = Math.min(timesIn(ample), along / minAxisLength(chart), MAX_BY_SPACE);
  const byText = Math.min(room.textScale, timesIn(least));
  return Math.max(byRoom, byText, 1);
}
