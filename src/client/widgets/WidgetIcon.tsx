import type { Widget } from "./Widget.ts";
import { typeOf } from "./widgetTypes.ts";

/** Small enough to come along with the code that shows them. */
const drawings = import.meta.glob<string>("./icons/*.svg", {
  query: "?raw",
  import: "default",
  eager: true,
});

export function WidgetIcon({ widget }: { widget: Pick<Widget, "kind"> }) {
  const drawing = drawings[`./icons/${typeOf(widget).icon}.svg`] ?? "";
  // biome-ignore lint/security/noDangerouslySetInnerHtml: a file of our own.
  return <span className="widget-icon" dangerouslySetInnerHTML={{ __html: drawing }} />;
}
