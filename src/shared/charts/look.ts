/** Colours and sizes of whatever the options leave open. A page may set `--chart-selection`. */
export const look = {
  family: "sans-serif",
  textSize: 11,
  titleSize: 13,
  ink: "#3c4a54",
  softInk: "#5a6771",
  /** What a chart lies on; it parts neighbouring colours. */
  surface: "#ffffff",
  axisLine: "#c3cbd0",
  /** Of points that no colour stands for, or several do. */
  neutral: "#8a969e",
  /** Around texts that lie on something else. */
  halo: "rgba(255,255,255,.85)",
  gridLine: "#e6eaec",
  scrollTrack: "#eeeeee",
  scrollBar: "#cccccc",
  /** Over what a drag marks. */
  selection: "var(--chart-selection, rgba(69,114,167,0.25))",
  /** Behind the member that a panel tells of. */
  opened: "var(--chart-selection, rgba(11,97,112,0.16))",
} as const;
