import * as echarts from "echarts";
import uPlot from "uplot";
import { Chart } from "../../src/shared/charts/Chart.ts";
import { toEChartsGauge, toGauge } from "./gauges.mjs";
import { toEChartsTileOptions, toTileOptions } from "./tileOptions.mjs";

/**
 * Each `draw…` function draws a chart with one library. It returns `show`, which draws other data, and
 * `remove`. The data must be in the format of the library.
 */

function drawOurs(container, { width, height }, first) {
  const chart = new Chart(container);
  const show = (options) => chart.draw({ options, width, height });
  show(first);
  return { show, remove: () => chart.destroy() };
}

export function toOptions(data) {
  if (data.kind === "gauges") return toGauge(data.series);
  return toTileOptions[data.kind]?.(data) ?? toPlotOptions(data);
}

function toPlotOptions({ kind, names, times, series }) {
  const type = { columns: "column", lines: "line", areas: "area" }[kind];
  return {
    xAxis: [kind === "columns" ? { categories: names } : { type: "datetime", timeUnit: "daily" }],
    yAxis: [{ gridLineWidth: 1 }],
    series: series.map((values, index) => ({
      type,
      name: `Series ${index + 1}`,
      ...(kind === "areas" && { stacking: "normal" }),
      data: kind === "columns" ? values : values.map((value, place) => [times[place], value]),
    })),
  };
}

function drawECharts(container, size, first) {
  const chart = echarts.init(container, undefined, size);
  const show = (options) => {
    chart.setOption(options);
    // Draws at once. Otherwise, ECharts would wait for the next frame.
    chart.getZr().flush();
  };
  show(first);
  return { show, remove: () => chart.dispose() };
}

function toEChartsOptions(data) {
  if (data.kind === "gauges") return toEChartsGauge(data.series);
  return toEChartsTileOptions[data.kind]?.(data) ?? toEChartsPlotOptions(data);
}

function toEChartsPlotOptions({ kind, names, times, series }) {
  const isTime = kind !== "columns";
  return {
    animation: false,
    xAxis: isTime ? { type: "time" } : { type: "category", data: names },
    yAxis: { type: "value" },
    series: series.map((values, index) => ({
      type: isTime ? "line" : "bar",
      name: `Series ${index + 1}`,
      showSymbol: false,
      ...(kind === "areas" && { stack: "all", areaStyle: {} }),
      data: isTime ? values.map((value, place) => [times[place], value]) : values,
    })),
  };
}

function drawUPlot(container, size, first) {
  const [, ...lines] = first.map(() => ({ stroke: "#5179D6" }));
  const chart = new uPlot({ ...size, series: [{}, ...lines] }, first, container);
  return { show: (table) => chart.setData(table), remove: () => chart.destroy() };
}

function toUPlotTable({ times, series }) {
  return [times.map((time) => time / 1000), ...series];
}

/** Draws the same points as plain paths, without axes or texts. */
function drawPaths(container, { width, height }, first) {
  const namespace = "http://www.w3.org/2000/svg";
  const svg = document.createElementNS(namespace, "svg");
  svg.setAttribute("width", width);
  svg.setAttribute("height", height);
  const paths = first.series.map((_, index) => {
    const path = document.createElementNS(namespace, "path");
    path.setAttribute("fill", first.kind === "lines" ? "none" : `hsl(${index * 60} 60% 50%)`);
    path.setAttribute("stroke", `hsl(${index * 60} 60% 50%)`);
    return path;
  });
  svg.append(...paths);
  container.append(svg);
  const show = ({ kind, series }) => {
    const top = Math.max(...series.flat());
    series.forEach((values, index) => {
      const step = width / values.length;
      const points = values.map((value, place) => {
        const [x, y] = [place * step, height - (value / top) * height];
        if (kind !== "columns") return `${x.toFixed(1)} ${y.toFixed(1)}`;
        const left = x + (index * step) / series.length;
        return `M${left.toFixed(1)} ${height}V${y.toFixed(1)}h${(step / 8).toFixed(1)}V${height}z`;
      });
      paths[index].setAttribute("d", kind === "columns" ? points.join("") : `M${points.join("L")}`);
    });
  };
  show(first);
  return { show, remove: () => svg.remove() };
}

/**
 * Like `drawPaths`, but with as many texts as the axes of a chart have. The texts of the value axis change
 * with the data.
 */
function drawPathsAndTexts(container, size, first) {
  const paths = drawPaths(container, size, first);
  const svg = container.lastElementChild;
  const write = (count, place) => {
    const text = document.createElementNS(svg.namespaceURI, "text");
    text.setAttribute("font-size", "11");
    const words = Array.from({ length: count }, (_, index) => {
      const word = document.createElementNS(svg.namespaceURI, "tspan");
      const [x, y] = place(index / count);
      word.setAttribute("x", x);
      word.setAttribute("y", y);
      return word;
    });
    text.append(...words);
    svg.append(text);
    return words;
  };
  const { width, height } = size;
  const along = write(first.kind === "columns" ? 12 : 5, (share) => [share * width, height - 2]);
  along.forEach((word, index) => {
    word.textContent = first.names[index];
  });
  const beside = write(5, (share) => [0, (share + 0.1) * height]);
  const show = (data) => {
    const top = Math.max(...data.series.flat());
    beside.forEach((word, index) => {
      word.textContent = String(Math.round((top * (5 - index)) / 5));
    });
  };
  show(first);
  return {
    show: (data) => {
      paths.show(data);
      show(data);
    },
    remove: paths.remove,
  };
}

const hasAxes = (charts) =>
  charts.every((chart) => ["columns", "lines", "areas"].includes(chart.data(0).kind));

const returnUnchanged = (data) => data;

export const contestants = {
  ours: { draw: drawOurs, convert: toOptions, canDraw: () => true },
  ECharts: { draw: drawECharts, convert: toEChartsOptions, canDraw: () => true },
  uPlot: {
    draw: drawUPlot,
    convert: toUPlotTable,
    canDraw: (charts) => charts.every((chart) => chart.data(0).kind === "lines"),
  },
  "bare paths": { draw: drawPaths, convert: returnUnchanged, canDraw: hasAxes },
  "with words": { draw: drawPathsAndTexts, convert: returnUnchanged, canDraw: hasAxes },
};
