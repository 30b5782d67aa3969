import mix from "./icons/mix.svg?raw";
import type { Widget } from "./Widget.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

/** Bundled with the code, because they are small. */
const drawings = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

/** Types without an icon use that of the mix. */
export function WidgetIcon({ widget }: { widget: Pick<Widget, "kind"> }) {
  const { icon = widget.kind } = widgetTypeOf(widget);
  const drawing = drawings[`./icons/${icon}.svg`] ?? mix;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: our own files.
  return <span className="widget-icon" dangerouslySetInnerHTML={{ __html: drawing }} />;
}
