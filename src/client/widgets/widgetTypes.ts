import type { Widget } from "./Widget.ts";

/** What a type of widget means to the client, apart from how its content is drawn. */
interface WidgetType {
  /** The type whose drawing it shares. All others have one in `icons/` under their own name. */
  readonly icon?: string;
  /** It holds something else than figures, and so has no chart and no grid to choose from. */
  readonly isSelfContained?: boolean;
  /** It has no chart: its data are those of a map, or a grid. */
  readonly isMap?: boolean;
  /** It speaks for itself. */
  readonly hasNoHeader?: boolean;
}

const content = { isSelfContained: true, hasNoHeader: true };

/** Those with something to say. Most types of charts have nothing but their drawing. */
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

export function typeOf({ kind }: Pick<Widget, "kind">): WidgetType {
  return (Object.hasOwn(types, kind) && types[kind]) || other;
}
