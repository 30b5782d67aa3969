import mix from "./icons/mix.svg?raw";
import type { Widget } from "./Widget.ts";
import { typeOf } from "./widgetTypes.ts";

/** Small enough to come along with the code that shows them. */
const drawings = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

/** A type without a drawing has that of the mix. */
export function WidgetIcon({ widget }: { widget: Pick<Widget, "kind"> }) {
  const { icon = widget.kind } = typeOf(widget);
  const drawing = drawings[`./icons/${icon}.svg`] ?? mix;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: a file of our own.
  return <span className="widget-icon" dangerouslySetInnerHTML={{ __html: drawing }} />;
}
