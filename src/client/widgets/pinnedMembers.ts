import { keyTextOf } from "./keyDimension.ts";
import type { Widget } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";

/** Under which name the pinned members of a widget are kept: that of what it is grouped by. */
export function pinKeyOf({ firstBy }: Widget): string {
  return keyTextOf(firstBy ?? {});
}

/** The host codes of the members that are to stand out in a widget. */
export function pinnedMembersOf(widget: Widget, parameters: WidgetParameters): readonly string[] {
  const pinned = parameters.getWidgetParameter(widget.id, "searchedMembersByKeyDimension");
  return pinned?.[pinKeyOf(widget)] ?? [];
}
