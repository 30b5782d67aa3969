import type { Dimension } from "../company/dimensions.ts";
import { formatValue } from "../company/measures.ts";
import { valueIn } from "../company/query.ts";
import { listLargest, roundValue } from "./chartParts.ts";
import type { WidgetView } from "./view.ts";

/** Each member at the place that two measures give it, coloured by a third one. */
export function drawScattergram(view: WidgetView, by: Dimension) {
  const { measures, range } = view;
  const [first, second = first, third] = measures;
  const members = listLargest(view, by, [range]);
  return {
    chart: { type: "scatter" },
    xAxis: [{ title: { text: first.name } }],
    yAxis: [{ title: { text: second.name } }],
    series: [
      {
        type: "scatter",
        seriesId: "members",
        name: by.name,
        data: members.flatMap(({ member, row }) => {
          const x = roundValue(valueIn(row, first), first);
          const y = roundValue(valueIn(row, second), second);
          if (x === null || y === null) return [];
          const values = measures.map(
            (measure) => `${measure.name}: ${formatValue(valueIn(row, measure), measure.unit)}`,
          );
          return [
            {
              x,
              y,
              name: member.name,
              hostCode: member.hostCode,
              ...(third && { colorValue: roundValue(valueIn(row, third), third) }),
              // Clients tell the lines apart by their colons.
              description: [member.hostCode, member.name, by.name, ...values].join("<br />"),
            },
          ];
        }),
      },
    ],
    ...(third && { colorAxis: { stops: ["#EF2F41", "#FFC700", "#66CC66"] } }),
  };
}
