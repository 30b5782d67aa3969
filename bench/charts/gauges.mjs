/**
 * The colours of a gauge from 0 to 200. The functions below return the same gauge in the format of each
 * library.
 */
const bands = [
  { from: 0, to: 60, color: "red" },
  { from: 60, to: 120, color: "yellow" },
  { from: 120, to: 200, color: "green" },
];

export function toGauge([[value]]) {
  return {
    chart: { secondaryShape: "semi-circle" },
    yAxis: [{ min: 0, max: 200, plotBands: bands }],
    series: [{ type: "gauge", data: [{ y: value, dataLabelString: `${value} %` }] }],
  };
}

export function toEChartsGauge([[value]]) {
  return {
    animation: false,
    series: [
      {
        type: "gauge",
        startAngle: 170,
        endAngle: 10,
        min: 0,
        max: 200,
        splitNumber: 5,
        axisLine: {
          lineStyle: { width: 12, color: bands.map(({ to, color }) => [to / 200, color]) },
        },
        detail: { formatter: "{value} %", fontSize: 17 },
        data: [{ value }],
      },
    ],
  };
}
