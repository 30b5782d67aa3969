import type { Dimension } from "../../company/dimensions.ts";
import type { Measure } from "../../company/measures.ts";
import { calculateMeasure, isEmptyRow, queryFigures } from "../../company/query.ts";
import { getSetupName } from "../dates/DateSetup.ts";
import { addFilterNames, getEarlierDateLabel } from "../dates/dateLabels.ts";
import { colorOfMember } from "../memberColors.ts";
import type { MemberRow, WidgetView } from "../WidgetView.ts";
import {
  describeMemberAxis,
  describeMemberPath,
  describePoint,
  findSearchedMember,
  GREYS,
  listMemberPage,
  makeValueAxes,
  roundValue,
} from "./chartParts.ts";

/** Shows one or several measures for each member, as columns, bars or lines. */
export function makeMemberChart(view: WidgetView, by: Dimension) {
  const { crossBy } = view;
  const { members, paging } = listMemberPage(view, by, listComparedPeriods(view));
  const { axes } = makeValueAxes(view);
  return {
    chart: { inverted: hasHorizontalBars(view) },
    xAxis: [describeMemberAxis(view, members)],
    yAxis: axes,
    series: crossBy
      ? makeStackedSeries(view, by, crossBy, members)
      : makeMeasureSeries(view, members),
    paging,
    ...(readSeriesType(view) === "coloredColumn" && colorByMeasure(view, members)),
  };
}

/** Returns the widget's dates, those with which they are compared, and then all further ones. */
function listComparedPeriods({ range, rangeBefore, setups, widget }: WidgetView) {
  if (!widget.isCompared && setups.length === 1) return [range];
  return [range, rangeBefore, ...setups.slice(1).map((setup) => setup.range)];
}

export function hasHorizontalBars({ widget }: WidgetView): boolean {
  return widget.properties?.graphOrientation === "horizontal";
}

/** Shows the first measure as columns, whose colours show the second measure. */
function colorByMeasure(view: WidgetView, members: readonly MemberRow[]) {
  const [measure, second = measure] = view.measures;
  const [columns] = makeMeasureSeries({ ...view, measures: [measure] }, members);
  return {
    chart: { inverted: hasHorizontalBars(view), type: "coloredColumn" },
    yAxis: makeValueAxes({ ...view, measures: [measure] }).axes,
    series: columns
      ? [
          {
            ...columns,
            data: members.map(({ member, row }) => ({
              ...describePoint(row, measure, 0, member),
              colorValue: roundValue(calculateMeasure(row, second), second),
            })),
          },
        ]
      : [],
    colorAxis: { stops: ["#D3E4F5", "#61BDF2", "#1D3F66"], title: { text: second.name } },
  };
}

function makeMeasureSeries(view: WidgetView, members: readonly MemberRow[]) {
  const { widget, measures, setups, range, rangeBefore } = view;
  const further = setups.slice(1);
  const nameOf = ({ name }: Measure, period: number) => {
    const setup = further[period - 2];
    if (setup) return addFilterNames(`${name}, ${getSetupName(setup)}`, setup.range);
    if (period === 0) return addFilterNames(name, range);
    return addFilterNames(`${name}, ${getEarlierDateLabel(view)}`, rangeBefore);
  };
  const { axisOf } = makeValueAxes(view);
  return measures.flatMap((measure, index) => {
    const id = widget.measures[index];
    const type = (id && widget.drawnAs?.[id]) ?? readSeriesType(view);
    const draw = (period: number) => ({
      seriesId: `${["this", "last"][period] ?? `dates${period}`}_${measure.id}`,
      column: `${["this", "last"][period] ?? `dates${period}`}_${measure.id}`,
      name: nameOf(measure, period),
      type,
      yAxis: axisOf(measure),
      data: members.map(({ member, row }) => describePoint(row, measure, period, member)),
      ...(period === 1 && { color: GREYS[index % GREYS.length] }),
    });
    return [
      draw(0),
      ...(widget.isCompared ? [draw(1)] : []),
      ...further.map((_, at) => draw(at + 2)),
    ];
  });
}

function readSeriesType({ widget }: WidgetView): unknown {
  return widget.properties?.chartSeriesType ?? "column";
}

/** Returns a series for each member of the second dimension. */
function makeStackedSeries(
  view: WidgetView,
  by: Dimension,
  crossBy: Dimension,
  members: readonly MemberRow[],
) {
  const { company, measures, filters, range, widget } = view;
  const [measure] = measures;
  const rows = queryFigures(company, { measures, by: [by, crossBy], periods: [range], filters });
  const positions = members.map(({ member }) => by.members.indexOf(member));
  return crossBy.members.map((crossMember, crossPosition) => ({
    seriesId: crossMember.hostCode,
    hostCode: crossMember.hostCode,
    column: `this_${measure.id}`,
    name: crossMember.name,
    ...colorOfMember(crossBy, crossPosition),
    type: readSeriesType(view),
    yAxis: 0,
    stacking: widget.properties?.showPercent ? "percent" : "normal",
    data: positions.flatMap((position) => {
      const row = rows[position * crossBy.members.length + crossPosition];
      return row ? [describePoint(row, measure, 0, by.members[position])] : [];
    }),
  }));
}

/** Shows the members of two levels. Those of the second level are in groups below those of the first. */
export function makeGroupedChart(view: WidgetView, by: Dimension) {
  const inner = view.drill.levels[1];
  if (!inner) return makeMemberChart(view, by);
  const { company, measures, filters } = view;
  const periods = listComparedPeriods(view);
  const rows = queryFigures(company, { measures, by: [by, inner], periods, filters });
  const groups = by.members.flatMap((parent, position) => {
    const children = inner.members.flatMap((member, index) => {
      const row = rows[position * inner.members.length + index];
      return row && !isEmptyRow(row) ? [{ parent, member, row }] : [];
    });
    return children.length > 0 ? [{ name: parent.name, children }] : [];
  });
  const members = groups.flatMap(({ children }) => children);
  return {
    chart: { inverted: hasHorizontalBars(view) },
    xAxis: [
      {
        ...describeMemberAxis(view, members),
        categoryMemberPaths: members.map(({ parent, member }) => [
          ...describeMemberPath(parent),
          ...describeMemberPath(member),
        ]),
        groupedCategories: {
          categories: groups.map(({ name, children }) => ({
            name,
            categories: children.map(({ member }) => member.name),
          })),
        },
      },
    ],
    yAxis: makeValueAxes(view).axes,
    series: makeMeasureSeries(view, members),
    paging: findSearchedMember(
      view,
      members.map(({ parent, member }) => [parent, member]),
    ),
  };
}
