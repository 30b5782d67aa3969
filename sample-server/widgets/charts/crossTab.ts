import type { Dimension } from "../../company/dimensions.ts";
import { formatBriefly } from "../../company/measures.ts";
import {
  calculateMeasure,
  type FigureRow,
  isEmptyRow,
  queryFigures,
  sumRows,
} from "../../company/query.ts";
import { getEarlierDateLabel } from "../dates/dateLabels.ts";
import { calculateChange, formatChange } from "../grids/columns.ts";
import { colorOfMember } from "../memberColors.ts";
import type { WidgetView } from "../WidgetView.ts";
import { makeMemberChart } from "./memberCharts.ts";

const CHANGE_COLORS = ["#EF2F41", "#F7F7F7", "#66CC66"];
const MAX_CHANGE = 25;
const SIZE_COLORS = ["#E3EEF9", "#61BDF2", "#1D3F66"];
const OUTER_COLOR = "#8A96A0";

/** Shows two dimensions at once, as stacked columns or as a tree map. */
export function makeCrossTabChart(view: WidgetView, by: Dimension) {
  const isColumn = view.widget.properties?.chartSeriesType === "column";
  return isColumn || !view.crossBy
    ? makeMemberChart(view, by)
    : makeTreeMap(view, by, view.crossBy);
}

export function makeTreeMap(view: WidgetView, by: Dimension, crossBy: Dimension) {
  const { widget, company, measures, filters, range, rangeBefore } = view;
  const [measure] = measures;
  const size = crossBy.members.length;
  const periods = [range, rangeBefore];
  const rows = queryFigures(company, { measures, by: [by, crossBy], periods, filters });
  const describeArea = (row: FigureRow) => {
    const value = calculateMeasure(row, measure);
    const changed = calculateChange(
      value,
      calculateMeasure(row, measure, 1),
      measure.unit === "percent",
    );
    const changeText = formatChange(changed, "%");
    const text = `${measure.name}: ${formatBriefly(value, measure)}`;
    return {
      // A cell can't have a negative size.
      value: Math.round(Math.abs(value)),
      ...(value < 0 && { className: "negativeDataPoint" }),
      // Clients only show this text when the user taps a cell. It includes the change, which the colour of
      // the cell shows.
      description: widget.isCompared && changeText ? `${text} (${changeText})` : text,
      ...(widget.isCompared && {
        colorValue: Number.isFinite(changed) ? Math.round(changed * 10) / 10 : null,
        changeValue: ` ${changeText}`,
      }),
    };
  };
  const colorOf = (index: number) => (widget.isCompared ? {} : colorOfMember(crossBy, index));
  // If the dimension has more members than there are colours, the colour shows the size.
  const isColoredBySize = !widget.isCompared && !("color" in colorOf(0));
  const cells = by.members.flatMap((member, position) => {
    const memberRows = rows.slice(position * size, (position + 1) * size);
    const inner = crossBy.members.flatMap((crossMember, index) => {
      const row = memberRows[index];
      if (!row || isEmptyRow(row)) return [];
      const id = `${member.hostCode}/${crossMember.hostCode}`;
      const area = describeArea(row);
      return [
        {
          ...crossMember,
          id,
          parent: member.hostCode,
          ...colorOf(index),
          ...(isColoredBySize && { colorValue: Math.round(calculateMeasure(row, measure)) }),
          ...area,
        },
      ];
    });
    return inner.length > 0
      ? [
          {
            ...member,
            id: member.hostCode,
            ...("color" in colorOf(0) && { color: OUTER_COLOR }),
            ...describeArea(sumRows(memberRows)),
          },
          ...inner,
        ]
      : [];
  });
  return {
    // Cells refer to the names in this list by their position `x`.
    xAxis: [{ names: cells.map(({ name }) => name) }],
    yAxis: [{}],
    series: [
      {
        type: "treemap",
        seriesId: `this_${measure.id}`,
        name: measure.name,
        data: cells.map((cell, x) => ({ ...cell, x })),
      },
    ],
    ...(widget.isCompared && {
      colorAxis: {
        min: -MAX_CHANGE,
        max: MAX_CHANGE,
        stops: CHANGE_COLORS,
        title: { text: `Against ${getEarlierDateLabel(view)}` },
        labels: { format: "{value}%" },
      },
    }),
    ...(isColoredBySize && { colorAxis: { stops: SIZE_COLORS, title: { text: measure.name } } }),
  };
}
