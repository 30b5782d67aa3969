import type { HiddenPoints, TapTarget } from "../../shared/charts/scene.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { type ChartMember, toPointRecord } from "./chartMembers.ts";
import { getAxisPosition } from "./dateSelection.ts";
import { hasNumericValue } from "./hasVisibleValues.ts";
import type { WidgetChart } from "./WidgetChart.ts";

type PointTarget = Extract<TapTarget, { kind: "point" }>;

/** A point of a chart as a text for screen readers. Pressing the text does the same as a tap on `target`. */
export interface Figure {
  readonly text: string;
  readonly target: PointTarget;
}

/** Returns the content of the panel about a point as a single line. */
function toSingleLine({ name, dataFields, drillActions }: ChartMember, texts: Texts): string {
  // A point of a cross tab belongs to two members, so list both names.
  const isCrossed = drillActions.some((step) => "isCrossBy" in step);
  const names = isCrossed
    ? drillActions.map((step) => step.memberDescription)
    : [name || dataFields[0]?.dateString];
  const values = dataFields
    .filter((field) => field.fieldName !== texts.INTERNAL_ID && field.fieldValue !== name)
    .map(({ fieldName, fieldValue }) => [fieldName, fieldValue.trim()].filter(Boolean).join(": "));
  return [...names, ...values].filter(Boolean).join(", ");
}

/** Returns the visible points that have a value, with their positions on the axis. */
function listPoints({ series = [] }: WidgetChart, hidden: HiddenPoints) {
  // Several series are sorted by their positions on the axis. A single one keeps its order, in which the
  // inner cells of a tree map follow their outer cell.
  const isSingleSeries = series.length === 1;
  return series.flatMap(({ data = [] }, number) => {
    const hiddenIndexes = hidden.get(number);
    if (hiddenIndexes === "all") return [];
    return data.flatMap((point, index) => {
      // A gauge may have a text instead of a number.
      const hasFigure = hasNumericValue(point) || toPointRecord(point).dataLabelString;
      if (!hasFigure || hiddenIndexes?.has(index)) return [];
      const target: PointTarget = { kind: "point", series: number, index, x: 0, y: 0 };
      return { place: isSingleSeries ? index : getAxisPosition(point, index), target };
    });
  });
}

/**
 * Returns the visible figures of a chart as texts, grouped by their position on the axis. If several points
 * at one position have the same text, such as the segments of a bar, only the first is listed.
 */
export function listFigures(
  chart: WidgetChart,
  hidden: HiddenPoints,
  describe: (target: PointTarget) => ChartMember | undefined,
  texts: Texts,
): readonly (readonly Figure[])[] {
  const figuresByPosition = new Map<number, Map<string, Figure>>();
  for (const { place, target } of listPoints(chart, hidden)) {
    const member = describe(target);
    if (!member) continue;
    const text = toSingleLine(member, texts);
    const figures = figuresByPosition.get(place) ?? new Map<string, Figure>();
    // Two members can have the same name and figure.
    const key = `${member.hostCode} ${text}`;
    if (!figures.has(key)) figures.set(key, { text, target });
    figuresByPosition.set(place, figures);
  }
  return [...figuresByPosition]
    .toSorted(([one], [other]) => one - other)
    .map(([, figures]) => [...figures.values()]);
}
