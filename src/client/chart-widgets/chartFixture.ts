import { encodeBase64 } from "../../shared/core/base64.ts";

const names = ["North", "South", "East"];
const hostCodes = ["N1", "S1", "E1"];
const months = [0, 1, 2, 3];

const context = { selectedFirstBy: { keyId: 3, dimId: 1 }, crossBy: { keyId: 4, dimId: 2 } };

const memberAxis = {
  categories: names,
  categoryEncodedHostCodes: hostCodes.map(encodeBase64),
  categoryOffSets: [0, 1, 2],
  categoryMemberPaths: hostCodes.map((hostCode, index) => [
    { hostCode, description: names[index] },
  ]),
  selectedMember: { index: 1, encodedHostCode: encodeBase64("S1"), name: "South" },
  visible: true,
  title: { text: "Region" },
};

const timeAxis = {
  type: "datetime",
  timeUnit: "monthly",
  dateTimeLabelFormats: { day: "%e %b", week: "%e %b", month: "%b %y" },
  visible: true,
};

const valueAxis = {
  title: { text: "Euro" },
  visible: true,
  opposite: false,
  autoMin: true,
  autoMax: true,
  autoTickInterval: true,
};

const scale = { min: 0, max: 100 };

const widgetInfo = {
  id: 7,
  isChartInverted: false,
  hideLegend: false,
  focusHostCode: "S1",
  paging: { selectedIndex: 1, pageSize: 10 },
};

function createSeries(name: string, data: readonly object[], more: object = {}) {
  return {
    seriesId: `id ${name}`,
    column: `column ${name}`,
    name,
    yAxis: 0,
    index: 0,
    visible: true,
    lineWidth: 2,
    dataLabels: { enabled: true },
    data,
    ...more,
  };
}

function createMemberPoints(...values: readonly number[]) {
  return values.map((y, index) => ({
    y,
    name: names[index],
    hostCode: hostCodes[index],
    description: `${y} €`,
    dataLabelString: `${y}`,
    isHostCodePersistent: true,
  }));
}

function createMonthPoints(first: number) {
  return months.map((month) => ({
    x: Date.UTC(2026, month, 1),
    y: first + month * 10,
    description: `${first + month * 10} €`,
    dateString: `Month ${month + 1}`,
    dateStringDataIndex: `${month}`,
  }));
}

function createMemberChart(type: string, series: readonly object[], more: object = {}) {
  return {
    type,
    context,
    chart: { widgetInfo, xAxis: [memberAxis], yAxis: [valueAxis], series, ...more },
  };
}

function createTimeChart(type: string, series: readonly object[], more: object = {}) {
  return {
    type,
    context,
    chart: { widgetInfo, xAxis: [timeAxis], yAxis: [valueAxis], series, ...more },
  };
}

function createGauge(chartSeriesType: string, graphOrientation: string) {
  const data = [
    {
      y: 60,
      uncappedY: 60,
      color: "#ff0000",
      dataLabelString: "60 €",
      description: "Sales<br />2026<br />This: 60<br />Last: 40",
    },
  ];
  return {
    type: "gauge",
    context,
    memberList: { selectedMember: { hostCode: "N1", name: "North" } },
    properties: { chartSeriesType, graphOrientation },
    coloredRanges: {
      red: { display: true, min: -20, max: 30 },
      yellow: { display: false, min: 30, max: 80 },
      green: { display: true, min: 80, max: 150 },
    },
    chart: { yAxis: [scale], series: [createSeries("Sales", data, { pointPadding: 150 })] },
  };
}

const cells = [
  { id: "a", name: "North", hostCode: "N1", value: 30 },
  { id: "a1", parent: "a", name: "Tables", hostCode: "T1", value: 20 },
  { id: "a2", parent: "a", name: "Chairs", hostCode: "C1", value: 10 },
  { id: "b", name: "South", hostCode: "S1", value: 15 },
].map((cell, x) => ({
  ...cell,
  x,
  color: "#336699",
  description: `${cell.value} €`,
  changeValue: " +1%",
}));

/** A widget for each kind of chart. Together, they contain all fields that servers can send. */
export const chartWidgets = {
  comparative: createMemberChart("comparative", [
    createSeries("Sales", createMemberPoints(10, 20, 30), { type: "column", color: "#123456" }),
    createSeries("Plan", createMemberPoints(11, 21, 31), {
      type: "marker",
      markerType: "Triangle",
      markerRadius: 5,
    }),
  ]),
  "members with all options": createMemberChart(
    "comparative",
    [
      createSeries("Sales", createMemberPoints(10, 20, 30), {
        type: "column",
        stacking: "normal",
        borderWidth: 1,
        borderColor: "#ffffff",
        groupPadding: 0.1,
        pointPadding: 0.1,
        dataLabels: [
          {
            enabled: true,
            format: "{point.y:,.1f} €",
            filter: { property: "y", operator: ">", value: 5 },
            align: "center",
            verticalAlign: "middle",
            x: 1,
            y: 2,
            rotation: 10,
            padding: 2,
            backgroundColor: "#eeeeee",
            borderColor: "#cccccc",
            borderWidth: 1,
            style: { color: "#333333", fontSize: "10px", fontWeight: "bold", fontFamily: "Arial" },
          },
        ],
      }),
      createSeries("Plan", createMemberPoints(11, 21, 31), {
        type: "line",
        dashStyle: "Dash",
        lineColor: "#654321",
        threshold: 5,
        zIndex: 3,
        color: {
          linearGradient: { x1: 0, y1: 0, x2: 0, y2: 1 },
          stops: [
            [0, "#ff0000"],
            [1, "#00ff00"],
          ],
        },
        marker: { enabled: true, symbol: "square", radius: 3, fillColor: "#abcdef", lineWidth: 1 },
      }),
    ],
    {
      chart: {
        spacing: [5, 5, 5, 5],
        spacingTop: 9,
        marginLeft: 60,
        style: { fontFamily: "Arial" },
      },
      title: { text: "Sales and Plan", style: { color: "#222222", fontSize: 14 } },
      legend: { reversed: true, enabled: true },
      plotOptions: { series: { legendType: "series" }, column: { groupPadding: 0.2 } },
      xAxis: [
        {
          ...memberAxis,
          labels: { enabled: true, rotation: 20, style: { color: "#111111" } },
          scrollbar: { enabled: false },
          groupedCategories: { categories: [{ name: "All", categories: names }] },
          tickWidth: 1,
          tickLength: 4,
          lineWidth: 1,
          gridLineWidth: 1,
          gridLineColor: "#dddddd",
        },
      ],
      yAxis: [
        {
          ...valueAxis,
          min: 0,
          max: 40,
          tickInterval: 10,
          tickPixelInterval: 50,
          labels: { enabled: true, format: "{value} €", align: "right", style: { fontSize: 9 } },
          plotLines: [
            {
              value: 25,
              width: 2,
              color: "#ff0000",
              dashStyle: "Dot",
              label: { text: "Aim", align: "right", verticalAlign: "top", x: 2, y: 3, rotation: 5 },
            },
          ],
          plotBands: [{ from: 5, to: 10, color: "#eeeeee", label: { text: "Low", align: "left" } }],
        },
      ],
    },
  ),
  exceptions: createMemberChart(
    "dimensionException",
    [
      createSeries("Passed", createMemberPoints(1, 2, 3), { color: "#66cc66" }),
      createSeries("Failed", createMemberPoints(4, 5, 6), { color: "#ef2f41" }),
    ],
    { chart: { inverted: true } },
  ),
  trend: createTimeChart("trend", [
    createSeries("Sales", createMonthPoints(5), { type: "area", hostCode: "N1" }),
  ]),
  "two measures over time": createTimeChart("mmTrend", [
    createSeries("Sales", createMonthPoints(5), { type: "line" }),
    createSeries("Units", createMonthPoints(7), { type: "area" }),
  ]),
  "members over time": createTimeChart(
    "comparativeTimeSeries",
    names.map((name, index) =>
      createSeries(name, createMonthPoints(index), { hostCode: hostCodes[index] }),
    ),
  ),
  "shares over time": createTimeChart(
    "shareTrend",
    names.map((name, index) =>
      createSeries(name, createMonthPoints(index), {
        stacking: "percent",
        hostCode: hostCodes[index],
      }),
    ),
  ),
  "exceptions over time": createTimeChart(
    "exceptionTimeSeries",
    [
      createSeries("Passed", createMonthPoints(5), { type: "area", color: "#66cc66" }),
      createSeries("Failed", createMonthPoints(3), { type: "area", color: "#ef2f41" }),
    ],
    {
      tooltipDataMap: {
        1: [{ key: "Passed", value: "15 of 28", seriesId: "passed", canSpawn: true }],
      },
    },
  ),
  pie: createMemberChart("mix", [
    createSeries("Sales", createMemberPoints(10, 20, 30), {
      type: "pie",
      dataLabels: { enabled: true, nameLabelsEnabled: true },
    }),
  ]),
  waterfall: createMemberChart("waterfall", [
    createSeries("Sales", createMemberPoints(10, 20, 30)),
  ]),
  "cross tab of columns": createMemberChart(
    "crossTab",
    ["Tables", "Chairs"].map((name, index) =>
      createSeries(name, createMemberPoints(10 + index, 20, 30), {
        hostCode: name,
        stacking: "normal",
      }),
    ),
    { chart: { type: "column" }, widgetInfo: { ...widgetInfo, chartSeriesType: "column" } },
  ),
  "cross tab of cells": createMemberChart("crossTab", [createSeries("Sales", cells)], {
    chart: { type: "treemap" },
    widgetInfo: { ...widgetInfo, chartSeriesType: "treemap" },
    xAxis: [{ names: cells.map(({ name }) => name) }],
  }),
  scattergram: {
    type: "scattergram",
    context,
    chart: {
      chart: { type: "scatter" },
      widgetInfo,
      colorAxis: { stops: ["#ff0000", "#00ff00"] },
      xAxis: [{ title: { text: "Cost" }, visible: true }],
      yAxis: [valueAxis],
      series: [
        createSeries(
          "Members",
          names.map((name, index) => ({
            x: index * 5,
            y: index * 7,
            name,
            hostCode: hostCodes[index],
            colorValue: index,
            description: `${hostCodes[index]}<br />Sales: ${index}<br />Cost: 4`,
          })),
        ),
      ],
    },
  },
  bar: createGauge("linear", "vertical"),
  dial: createGauge("gauge", "semicircle"),
  ring: createGauge("solidgauge", "circle"),
};
