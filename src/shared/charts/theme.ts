/** The default colours and sizes. Pages can change the colour of selections with `--chart-selection`. */
export const theme = {
  fontFamily: "sans-serif",
  textSize: 11,
  titleSize: 13,
  textColor: "#3c4a54",
  softTextColor: "#5a6771",
  /** The background of charts, and the lines between neighbouring slices or points. */
  surface: "#ffffff",
  axisLine: "#c3cbd0",
  /** For points without a value on the colour axis, and for members whose points have several colours. */
  neutral: "#8a969e",
  /** The outline of texts that are on top of other shapes. */
  halo: "rgba(255,255,255,.85)",
  gridLine: "#e6eaec",
  scrollTrack: "#eeeeee",
  scrollBar: "#cccccc",
  /** Covers the area that the user selects with a drag. */
  selection: "var(--chart-selection, rgba(69,114,167,0.25))",
  /** The background of the member whose details are open. */
  openedMember: "var(--chart-selection, rgba(11,97,112,0.16))",
} as const;
