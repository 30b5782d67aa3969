import type { Widget } from "./Widget.ts";

/** What the client must know about a type of widget. The views of the types are in `WidgetViews`. */
interface WidgetType {
  /** The type whose icon is shown. By default, each type has its own icon. */
  readonly icon?: string;
  /** The widget shows no figures, so it has neither a chart nor a grid. */
  readonly showsNoFigures?: boolean;
  /** The widget shows a map or a grid, but never a chart. */
  readonly isMap?: boolean;
  /** The widget is shown without its title, because its content explains itself. */
  readonly hidesTitle?: boolean;
}

const contentWithoutTitle = { showsNoFigures: true, hidesTitle: true };

/** All types that are not listed here are ordinary charts. */
const specialTypes: { readonly [kind: string]: WidgetType } = {
  advancedcomp: { icon: "multicomparative" },
  button: { showsNoFigures: true },
  content: contentWithoutTitle,
  geowidget: { isMap: true },
  html: contentWithoutTitle,
  image: contentWithoutTitle,
  mmtrend: { icon: "trend" },
  tabwidget: { icon: "mix", showsNoFigures: true },
};
const ordinaryChart: WidgetType = {};

export function widgetTypeOf({ kind }: Pick<Widget, "kind">): WidgetType {
  return (Object.hasOwn(specialTypes, kind) && specialTypes[kind]) || ordinaryChart;
}
