import type { SwitchedOff, Target } from "../../shared/charts/scene.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { xOf } from "./dateSelection.ts";
import { hasValue } from "./hasValues.ts";
import { type ChartMember, recordOf } from "./memberInfo.ts";
import type { WidgetChart } from "./WidgetChart.ts";

type PointTarget = Extract<Target, { kind: "point" }>;

/** A point in words, and what a tap on it means. */
export interface Figure {
  readonly text: string;
  readonly target: PointTarget;
}

/** Says in one line what the panel about a point says. */
function phrase({ name, dataFields, drillActions }: ChartMember, texts: Texts): string {
  // Members of a cross tab have a name on each of two levels, and dates may have none.
  const isCrossed = drillActions.some((step) => "isCrossBy" in step);
  const names = isCrossed
    ? drillActions.map((step) => step.memberDescription)
    : [name || dataFields[0]?.dateString];
  const values = dataFields
    .filter((field) => field.fieldName !== texts.INTERNAL_ID && field.fieldValue !== name)
    .map(({ fieldName, fieldValue }) => [fieldName, fieldValue.trim()].filter(Boolean).join(": "));
  return [...names, ...values].filter(Boolean).join(", ");
}

/** The points that have a value and are switched on, with their places along the axis. */
function listPoints({ series = [] }: WidgetChart, hidden: SwitchedOff) {
  // A single series has an order of its own, such as that of cells within cells.
  const isAlone = series.length === 1;
  return series.flatMap(({ data = [] }, number) => {
    const off = hidden.get(number);
    if (off === "all") return [];
    return data.flatMap((point, index) => {
      // A gauge may say its value in words alone.
      const isThere = hasValue(point) || recordOf(point).dataLabelString;
      if (!isThere || off?.has(index)) return [];
      const target: PointTarget = { kind: "point", series: number, index, x: 0, y: 0 };
      return { place: isAlone ? index : xOf(point, index), target };
    });
  });
}

/**
 * All that can be seen of a chart, by its place along the axis. Of points at one place that say the
 * same, as pieces of a bar do, only the first is there.
 */
export function listFigures(
  chart: WidgetChart,
  hidden: SwitchedOff,
  describe: (target: PointTarget) => ChartMember | undefined,
  texts: Texts,
): readonly (readonly Figure[])[] {
  const places = new Map<number, Map<string, Figure>>();
  for (const { place, target } of listPoints(chart, hidden)) {
    const member = describe(target);
    if (!member) continue;
    const text = phrase(member, texts);
    const figures = places.get(place) ?? new Map<string, Figure>();
    // Another member can have the same name and figure.
    const key = `${member.hostCode} ${text}`;
    if (!figures.has(key)) figures.set(key, { text, target });
    places.set(place, figures);
  }
  return [...places]
    .toSorted(([one], [other]) => one - other)
    .map(([, figures]) => [...figures.values()]);
}
