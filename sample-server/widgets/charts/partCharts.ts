import type { Dimension } from "../../company/dimensions.ts";
import { formatBriefly } from "../../company/measures.ts";
import { addRows, valueIn } from "../../company/query.ts";
import { nameDates } from "../dates/nameDates.ts";
import { colorOfMember } from "../memberColors.ts";
import type { WidgetView } from "../view.ts";
import {
  GREEN,
  joinSmallest,
  listLargest,
  RED,
  roundValue,
  writePath,
  writePoint,
} from "./chartParts.ts";

const MOST_SLICES = 10;

/** Shows the parts of a whole, as a pie, a doughnut or a funnel. */
export function drawMix(view: WidgetView, by: Dimension) {
  const { widget, measures, range } = view;
  const [measure] = measures;
  const properties = widget.properties ?? {};
  const members = joinSmallest(listLargest(view, by, [range]), MOST_SLICES);
  const total = valueIn(addRows(members.map(({ row }) => row)), measure);
  const wanted = view.parameter.goToHostcode ?? view.drill.focus.at(-1)?.hostCodes[0];
  const selectedIndex = members.findIndex(({ member }) => member.hostCode === wanted);
  const focusHostCode = members[selectedIndex]?.member.hostCode;
  return {
    paging: { selectedIndex, pageSize: MOST_SLICES },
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
          ...writePoint(row, measure, 0, member),
          name: member.name,
          ...colorOfMember(by, by.members.indexOf(member)),
          ...(member.hostCode !== "" && { memberPath: writePath(member) }),
          // Clients recognise the focused member by its `x`, so all others have none.
          ...(index === selectedIndex && { x: index }),
          dataLabelString: `${((100 * valueIn(row, measure)) / total).toFixed(1)}%`,
        })),
      },
    ],
  };
}

/** Shows how the changes of the members lead from the earlier figure to the current one. */
export function drawWaterfall(view: WidgetView, by: Dimension) {
  const { measures, range, rangeBefore } = view;
  const dates = nameDates(view);
  const [measure] = measures;
  const largest = listLargest(view, by, [range, rangeBefore]);
  const members = joinSmallest(largest, MOST_SLICES);
  const total = addRows(members.map(({ row }) => row));
  const step = (name: string, value: number, hostCode = "") => ({
    name,
    y: roundValue(value, measure),
    description: formatBriefly(value, measure),
    dataLabelString: formatBriefly(value, measure),
    ...(hostCode === "" ? { isHostCodePersistent: false } : { hostCode }),
  });
  const points = [
    step(dates.before, valueIn(total, measure, 1)),
    ...members.map(({ member, row }) => {
      const change = valueIn(row, measure) - valueIn(row, measure, 1);
      return { ...step(member.name, change, member.hostCode), color: change < 0 ? RED : GREEN };
    }),
    step(dates.now, valueIn(total, measure)),
  ];
  return {
    xAxis: [{ categories: points.map(({ name }) => name) }],
    yAxis: [{}],
    series: [{ seriesId: `this_${measure.id}`, name: measure.name, data: points }],
  };
}
