import type { Widget } from "./Widget.ts";

/** What the client must know about a type of widget, apart from how its content is drawn. */
interface WidgetType {
  /** The type whose icon it shares. By default, the icon has the name of the type. */
  readonly icon?: string;
  /** Shows something other than figures, so there is no choice between a chart and a grid. */
  readonly isSelfContained?: boolean;
  /** Shows a map or a grid, but never a chart. */
  readonly isMap?: boolean;
  /** The content needs no title. */
  readonly hasNoHeader?: boolean;
}

const content = { isSelfContained: true, hasNoHeader: true };

/** Types that differ from ordinary charts. */
const types: { readonly [kind: string]: WidgetType } = {
  advancedcomp: { icon: "multicomparative" },
  button: { isSelfContained: true },
  content,
  geowidget: { isMap: true },
  html: content,
  image: content,
  mmtrend: { icon: "trend" },
  tabwidget: { icon: "mix", isSelfContained: true },
};
const other: WidgetType = {};

export function widgetTypeOf({ kind }: Pick<Widget, "kind">): WidgetType {
  return (Object.hasOwn(types, kind) && types[kind]) || other;
}
