import { getStacking } from "./preparation/mapSeries.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** The room for a chart, in pixels. */
export interface AvailableSpace {
  readonly width: number;
  readonly height: number;
  /** The text size that the user has chosen. 1 is the usual size. */
  readonly textScale: number;
}

interface SpaceNeeds {
  /** The smallest size of the drawing, before it is enlarged for users with larger text. */
  readonly minSize: Omit<AvailableSpace, "textScale">;
  /** If a chart has more room than this, it is enlarged for all users. */
  readonly ampleSize: Omit<AvailableSpace, "textScale">;
}

export const CHART_NEEDS: SpaceNeeds = {
  minSize: { width: 240, height: 140 },
  ampleSize: { width: 840, height: 380 },
};
/** A gauge shows a single value, which needs less room than other charts. */
export const GAUGE_NEEDS: SpaceNeeds = {
  minSize: { width: 110, height: 70 },
  ampleSize: { width: 480, height: 270 },
};

const MAX_ENLARGEMENT = 2;

/** The length of the axis that each member needs to show its name: below columns, or beside bars. */
const NAME_PX = { below: 38, belowInGroup: 106, beside: 17 };
/** The smallest width of a column. */
const COLUMN_PX = 5;
/** The room for the figures above the columns of a member: `further` for each figure, but at least `first`. */
const FIGURE_PX = { first: 64, further: 20 };
/** The space that the value axis takes beside the members. */
const AXIS_PX = 50;

function hasDataLabels({ series = [], plotOptions }: WidgetChart): boolean {
  const all = [plotOptions?.series, ...series];
  return all.flatMap((one) => one?.dataLabels ?? []).some(({ enabled }) => enabled);
}

/** Returns how long the member axis must be to show all names and all figures. */
function minMemberAxisLength(chart: WidgetChart): number {
  const { series = [], xAxis: [axis] = [] } = chart;
  const count = series.length;
  const isHorizontal = chart.chart?.inverted === true;
  const name = axis?.groupedCategories ? NAME_PX.belowInGroup : NAME_PX.below;
  const sizes = [isHorizontal ? NAME_PX.beside : name, COLUMN_PX * count];
  let members = axis?.categories?.length ?? 0;
  if (hasDataLabels(chart)) {
    // Figures in stacked columns need all available room. These charts are only enlarged for users with
    // larger text.
    if (count > 1 && series.some((one) => getStacking(one, chart))) return Number.POSITIVE_INFINITY;
    members = Math.max(members, ...series.map(({ data = [] }) => data.length));
    sizes.push(FIGURE_PX.further * count, isHorizontal ? 0 : FIGURE_PX.first);
  }
  return members * Math.max(...sizes) + AXIS_PX;
}

/**
 * Returns the scale at which a chart is drawn. Charts are enlarged for users with larger text, and on large
 * screens, which are often viewed from a distance. Names and figures must not disappear because of this.
 */
export function calculateEnlargement(
  availableSpace: AvailableSpace,
  { minSize, ampleSize }: SpaceNeeds,
  chart: WidgetChart,
): number {
  const ratioTo = ({ width, height }: SpaceNeeds["minSize"]) =>
    Math.min(availableSpace.width / width, availableSpace.height / height);
  const memberAxisLength = chart.chart?.inverted ? availableSpace.height : availableSpace.width;
  const forLargeSpace = Math.min(
    ratioTo(ampleSize),
    memberAxisLength / minMemberAxisLength(chart),
    MAX_ENLARGEMENT,
  );
  const forLargeText = Math.min(availableSpace.textScale, ratioTo(minSize));
  return Math.max(forLargeSpace, forLargeText, 1);
}
