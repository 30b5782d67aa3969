import type { Widget } from "./Widget.ts";

/** These hold more than data, and so know no mode. */
const SELF_CONTAINED = ["content", "html", "image", "button", "tabwidget"];

/**
 * What a widget shows: a view by its name in the table of views, the server's message, or, as long
 * as there is nothing else, what kind of widget it is.
 */
export function contentOf(widget: Widget): { view: string } | "message" | "overview" {
  const type = widget.type.toLowerCase();
  if (widget.message !== "") return "message";
  if (SELF_CONTAINED.includes(type)) return { view: type };
  const { mode } = widget.properties ?? {};
  if (mode === "chart" && widget.chart) return { view: type };
  if (mode === "grid" && (widget.grid || widget.swapGrid?.records)) return { view: "grid" };
  return "overview";
}

/** Texts, pages and pictures speak for themselves. */
export function widgetShouldHaveHeader({ type }: Widget): boolean {
  return !["content", "html", "image"].includes(type.toLowerCase());
}
