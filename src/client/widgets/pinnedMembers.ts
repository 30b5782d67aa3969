import { isObject } from "../../shared/core/json.ts";
import type { Widget } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";

/** Under which name the pinned members of a widget are kept: that of what it is grouped by. */
export function pinKeyOf({ context }: Widget): string {
  const by = isObject(context?.selectedFirstBy) ? context.selectedFirstBy : {};
  return `${by.keyId} ${typeof by.dimId === "number" ? by.dimId : -1}`;
}

/** The host codes of the members that are to stand out in a widget. */
export function pinnedMembersOf(widget: Widget, parameters: WidgetParameters): readonly string[] {
  const pinned = parameters.getWidgetParameter(widget.id, "searchedMembersByKeyDimension");
  return pinned?.[pinKeyOf(widget)] ?? [];
}
