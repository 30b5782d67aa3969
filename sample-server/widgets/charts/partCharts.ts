import type { Dimension } from "../../company/dimensions.ts";
import { formatBriefly } from "../../company/measures.ts";
import { calculateMeasure, sumRows } from "../../company/query.ts";
import { getDateLabels } from "../dates/dateLabels.ts";
import { colorOfMember } from "../memberColors.ts";
import type { WidgetView } from "../WidgetView.ts";
import {
  combineSmallest,
  describeMemberPath,
  describePoint,
  GREEN,
  listLargestFirst,
  RED,
  roundValue,
} from "./chartParts.ts";

const MAX_SLICES = 10;

/** Shows the parts of a whole, as a pie, a doughnut or a funnel. */
export function makeMixChart(view: WidgetView, by: Dimension) {
  const { widget, measures, range } = view;
  const [measure] = measures;
  const properties = widget.properties ?? {};
  const members = combineSmallest(listLargestFirst(view, by, [range]), MAX_SLICES);
  const total = calculateMeasure(sumRows(members.map(({ row }) => row)), measure);
  const wantedCode = view.parameter.goToHostcode ?? view.drill.focus.at(-1)?.hostCodes[0];
  const selectedIndex = members.findIndex(({ member }) => member.hostCode === wantedCode);
  const focusHostCode = members[selectedIndex]?.member.hostCode;
  return {
    paging: { selectedIndex, pageSize: MAX_SLICES },
    focusHostCode,
    series: [
      {
        seriesId: `this_${measure.id}`,
        column: `this_${measure.id}`,
        name: measure.name,
        type: properties.chartSeriesType === "funnel" ? "funnel" : "pie",
        // Clients recognise a doughnut by this value.
        stacking: properties.chartSeriesType === "doughnut" ? "normal" : "percent",
        dataLabels: {
          enabled: properties.enableChartDataLabels === true,
          nameLabelsEnabled: properties.enableChartNameLabels === true,
        },
        data: members.map(({ member, row }, index) => ({
          ...describePoint(row, measure, 0, member),
          name: member.name,
          ...colorOfMember(by, by.members.indexOf(member)),
          ...(member.hostCode !== "" && { memberPath: describeMemberPath(member) }),
          // Clients recognise the focused member by its `x`, so all others have none.
          ...(index === selectedIndex && { x: index }),
          dataLabelString: `${((100 * calculateMeasure(row, measure)) / total).toFixed(1)}%`,
        })),
      },
    ],
  };
}

/** Shows how the changes of the members lead from the earlier figure to the current one. */
export function makeWaterfallChart(view: WidgetView, by: Dimension) {
  const { measures, range, rangeBefore } = view;
  const dates = getDateLabels(view);
  const [measure] = measures;
  const largest = listLargestFirst(view, by, [range, rangeBefore]);
  const members = combineSmallest(largest, MAX_SLICES);
  const total = sumRows(members.map(({ row }) => row));
  const step = (name: string, value: number, hostCode = "") => ({
    name,
    y: roundValue(value, measure),
    description: formatBriefly(value, measure),
    dataLabelString: formatBriefly(value, measure),
    ...(hostCode === "" ? { isHostCodePersistent: false } : { hostCode }),
  });
  const points = [
    step(dates.before, calculateMeasure(total, measure, 1)),
    ...members.map(({ member, row }) => {
      const change = calculateMeasure(row, measure) - calculateMeasure(row, measure, 1);
      return { ...step(member.name, change, member.hostCode), color: change < 0 ? RED : GREEN };
    }),
    step(dates.now, calculateMeasure(total, measure)),
  ];
  return {
    xAxis: [{ categories: points.map(({ name }) => name) }],
    yAxis: [{}],
    series: [{ seriesId: `this_${measure.id}`, name: measure.name, data: points }],
  };
}
