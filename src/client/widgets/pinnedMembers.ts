import { keyDimensionIdOf } from "./keyDimension.ts";
import type { Widget } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";

/**
 * Returns the key under which a widget's pinned members are stored. Each grouping has its own pinned members.
 */
export function pinnedMembersKeyOf({ firstBy }: Widget): string {
  return keyDimensionIdOf(firstBy ?? {});
}

/** Returns the host codes of the pinned members. */
export function pinnedMembersOf(widget: Widget, parameters: WidgetParameters): readonly string[] {
  const pinned = parameters.getWidgetParameter(widget.id, "searchedMembersByKeyDimension");
  return pinned?.[pinnedMembersKeyOf(widget)] ?? [];
}
