/** The names of icons in the page's sprite, by the type of the widget in lower case. */
const ICONS: Readonly<Record<string, string>> = {
  comparative: "comparative_icon",
  trend: "trend_icon",
  gauge: "gauge_icon",
  mix: "mix_icon",
  sharetrend: "sharetrend_icon",
  crosstab: "crosstab_icon",
  exceptiontimeseries: "exception_time_series_icon",
  dimensionexception: "exception_icon",
  waterfall: "waterfall_icon",
  mmtrend: "time_series_icon",
  measures: "measures_icon",
  content: "text_icon",
  image: "image_icon",
  html: "code_icon",
  tabwidget: "tabs_icon",
  datefilter: "calendar_icon",
  dimensionfilter: "filters_icon",
  equivfilter: "equiv_icon",
  geowidget: "geo_icon",
  line: "line_icon",
  button: "button_icon",
  comparativetimeseries: "time_series_icon",
  multicomparative: "multi_comparative_icon",
  scattergram: "scatter_icon",
};

/** Upper and lower case in the type don't matter. */
export function findWidgetIconAddress(widgetType: string): string | undefined {
  const name = ICONS[widgetType.toLowerCase()];
  return name && `./resources/images/sprite.svg#${name}`;
}
