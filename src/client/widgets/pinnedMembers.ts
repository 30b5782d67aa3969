import { keyDimensionIdOf } from "./keyDimension.ts";
import type { Widget } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";

/** Pinned members are stored by the grouping of their widget. */
export function pinKeyOf({ firstBy }: Widget): string {
  return keyDimensionIdOf(firstBy ?? {});
}

/** Returns host codes. */
export function pinnedMembersOf(widget: Widget, parameters: WidgetParameters): readonly string[] {
  const pinned = parameters.getWidgetParameter(widget.id, "searchedMembersByKeyDimension");
  return pinned?.[pinKeyOf(widget)] ?? [];
}
