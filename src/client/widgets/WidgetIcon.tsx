import mix from "./icons/mix.svg?raw";
import type { Widget } from "./Widget.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

/** The icons are small, so they are part of the script. */
const drawings = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

/** Types without an icon show the one for the type "mix". */
export function WidgetIcon({ widget }: { widget: Pick<Widget, "kind"> }) {
  const { icon = widget.kind } = widgetTypeOf(widget);
  const drawing = drawings[`./icons/${icon}.svg`] ?? mix;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: our own files.
  return <span className="widget-icon" dangerouslySetInnerHTML={{ __html: drawing }} />;
}
