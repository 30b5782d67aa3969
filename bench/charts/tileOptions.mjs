const COLORS = ["#ef2f41", "#f7f7f7", "#66cc66"];
const stops = COLORS.map((color, index) => [index / 2, color]);

/** These functions convert the data of tree maps, points and blocks into options of our chart engine. */
export const toTileOptions = {
  cells: ({ cells }) => ({
    colorAxis: { min: 0, max: 100, stops },
    series: [
      {
        type: "treemap",
        data: cells.flatMap((inner, index) => [
          { id: String(index), name: `Group ${index + 1}` },
          ...inner.map((cell) => ({ ...cell, parent: String(index) })),
        ]),
      },
    ],
  }),
  points: ({ points }) => ({ series: [{ type: "scatter", data: points }] }),
  blocks: ({ blocks }) => ({
    colorAxis: { min: 0, max: 100, stops },
    series: [
      {
        type: "orvaneBlock",
        data: blocks.map(([x, y, colorValue]) => ({
          xmin: x,
          xmax: x + 1,
          ymin: y,
          ymax: y + 1,
          colorValue,
        })),
      },
    ],
  }),
};

const visualMap = {
  type: "continuous",
  min: 0,
  max: 100,
  orient: "horizontal",
  left: "center",
  bottom: 0,
  inRange: { color: COLORS },
};

/** These functions convert the same data into options of ECharts. */
export const toEChartsTileOptions = {
  cells: ({ cells }) => ({
    animation: false,
    visualMap: { ...visualMap, dimension: 1 },
    series: [
      {
        type: "treemap",
        breadcrumb: { show: false },
        upperLabel: { show: true },
        data: cells.map((inner, index) => ({
          name: `Group ${index + 1}`,
          children: inner.map(({ name, value, colorValue }) => ({
            name,
            value: [value, colorValue],
          })),
        })),
      },
    ],
  }),
  points: ({ points }) => ({
    animation: false,
    xAxis: {},
    yAxis: {},
    series: [{ type: "scatter", symbolSize: 4, data: points }],
  }),
  blocks: ({ size, blocks }) => {
    const data = Array.from({ length: size }, (_, index) => index);
    return {
      animation: false,
      visualMap,
      xAxis: { type: "category", data },
      yAxis: { type: "category", data },
      series: [{ type: "heatmap", data: blocks }],
    };
  },
};
