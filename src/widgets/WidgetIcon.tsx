/** Small enough to come along with the code that shows them. */
const drawings = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

/** Icon files by widget type in lower case; all other types share one. */
const files: { readonly [type: string]: string } = {
  advancedcomp: "multicomp",
  button: "button",
  comparative: "comparative",
  comparativetimeseries: "comparativeTimeSeries",
  content: "text",
  crosstab: "crossTab",
  dimensionexception: "dimensionException",
  exceptiontimeseries: "exceptionTimeSeries",
  gauge: "gauge",
  geowidget: "geo",
  html: "code",
  image: "image",
  mmtrend: "trend",
  multicomparative: "multicomp",
  scattergram: "scattergram",
  sharetrend: "shareTrend",
  trend: "trend",
  waterfall: "waterfall",
};

export function WidgetIcon({ type }: { type: string }) {
  const name = type.toLowerCase();
  const file = Object.hasOwn(files, name) ? files[name] : "mix";
  const drawing = drawings[`./icons/${file}.svg`] ?? "";
  // biome-ignore lint/security/noDangerouslySetInnerHtml: a file of our own.
  return <span className="widget-icon" dangerouslySetInnerHTML={{ __html: drawing }} />;
}
