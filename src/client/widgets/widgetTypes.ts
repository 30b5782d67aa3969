import type { Widget } from "./Widget.ts";

/** What a type of widget means to the client, apart from how its content is drawn. */
interface WidgetType {
  /** The name of its drawing in `icons/`. */
  readonly icon: string;
  /** It holds something else than figures, and so has no chart and no grid to choose from. */
  readonly isSelfContained?: boolean;
  /** It has no chart: its data are those of a map, or a grid. */
  readonly isMap?: boolean;
  /** It speaks for itself. */
  readonly hasNoHeader?: boolean;
}

const content = { isSelfContained: true, hasNoHeader: true };

const types: { readonly [kind: string]: WidgetType } = {
  advancedcomp: { icon: "multicomp" },
  button: { icon: "button", isSelfContained: true },
  comparative: { icon: "comparative" },
  comparativetimeseries: { icon: "comparativeTimeSeries" },
  content: { icon: "text", ...content },
  crosstab: { icon: "crossTab" },
  dimensionexception: { icon: "dimensionException" },
  exceptiontimeseries: { icon: "exceptionTimeSeries" },
  gauge: { icon: "gauge" },
  geowidget: { icon: "geo", isMap: true },
  html: { icon: "code", ...content },
  image: { icon: "image", ...content },
  mmtrend: { icon: "trend" },
  multicomparative: { icon: "multicomp" },
  scattergram: { icon: "scattergram" },
  sharetrend: { icon: "shareTrend" },
  tabwidget: { icon: "mix", isSelfContained: true },
  trend: { icon: "trend" },
  waterfall: { icon: "waterfall" },
};
const other: WidgetType = { icon: "mix" };

export function typeOf({ kind }: Pick<Widget, "kind">): WidgetType {
  return (Object.hasOwn(types, kind) && types[kind]) || other;
}
