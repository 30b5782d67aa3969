import * as echarts from "echarts";
import uPlot from "uplot";
import { Chart } from "../../src/shared/charts/Chart.ts";
import { toGauge, toTheirGauge } from "./gauges.mjs";
import { toTheirTileOptions, toTileOptions } from "./tileOptions.mjs";

/**
 * Each `draw…` function draws a chart with one library. It returns `show`, which draws other data, and
 * `remove`. The data must be in the format of the library.
 */

function ours(container, { width, height }, first) {
  const chart = new Chart(container);
  const show = (options) => chart.draw({ options, width, height });
  show(first);
  return { show, leave: () => chart.destroy() };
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

function theirs(container, size, first) {
  const chart = echarts.init(container, undefined, size);
  const show = (options) => {
    chart.setOption(options);
    // Draws at once. Otherwise, ECharts would wait for the next frame.
    chart.getZr().flush();
  };
  show(first);
  return { show, leave: () => chart.dispose() };
}

function toTheirOptions(data) {
  if (data.kind === "gauges") return toTheirGauge(data.series);
  return toTheirTileOptions[data.kind]?.(data) ?? toTheirPlotOptions(data);
}

function toTheirPlotOptions({ kind, names, times, series }) {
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

function micro(container, size, first) {
  const [, ...lines] = first.map(() => ({ stroke: "#5179D6" }));
  const chart = new uPlot({ ...size, series: [{}, ...lines] }, first, container);
  return { show: (table) => chart.setData(table), leave: () => chart.destroy() };
}

function toTable({ times, series }) {
  return [times.map((time) => time / 1000), ...series];
}

/** Draws the same points as plain paths, without axes or texts. */
function bare(container, { width, height }, first) {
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
  return { show, leave: () => svg.remove() };
}

/**
 * Like `drawPaths`, but with as many texts as the axes of a chart have. The texts of the value axis change
 * with the data.
 */
function worded(container, size, first) {
  const paths = bare(container, size, first);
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
    leave: paths.leave,
  };
}

const hasAxes = (charts) =>
  charts.every((chart) => ["columns", "lines", "areas"].includes(chart.data(0).kind));

const asGiven = (data) => data;

export const contestants = {
  ours: { make: ours, read: toOptions, draws: () => true },
  ECharts: { make: theirs, read: toTheirOptions, draws: () => true },
  uPlot: {
    make: micro,
    read: toTable,
    draws: (charts) => charts.every((chart) => chart.data(0).kind === "lines"),
  },
  "bare paths": { make: bare, read: asGiven, draws: hasAxes },
  "with words": { make: worded, read: asGiven, draws: hasAxes },
};
