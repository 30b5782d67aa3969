import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { ALL_MEMBERS } from "../../filters/Filter.ts";
import { isKeyListOn } from "../../grid-widgets/focusedRow.ts";
import type { KeyDimension } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";

export { ALL_MEMBERS };

const objectIn = (given: unknown): JsonObject | undefined => (isObject(given) ? given : undefined);

/** What the widget is grouped by. */
export function firstByOf({ context }: Widget): KeyDimension | undefined {
  return objectIn(context?.selectedFirstBy);
}

/** The widget is about one member at a time, in the form that it has now. */
export function isSingleMember({ properties, gridProperties, chartProperties }: Widget): boolean {
  if (!gridProperties || !chartProperties) return false;
  const own = properties?.mode === "grid" ? gridProperties : chartProperties;
  return own.isSingleMemberWidget === true;
}

/** The member that a drill goes into when none was tapped. */
export function memberToDrill(widget: Widget): JsonObject | undefined {
  const { context, memberList } = widget;
  return objectIn(
    isKeyListOn(widget) ? context?.selectedKeyMember : objectIn(memberList)?.selectedMember,
  );
}

/** The member that a widget of a single one shows. */
export function memberOnShow(widget: Widget): JsonObject | undefined {
  const { context, memberList } = widget;
  if (!isKeyListOn(widget)) return objectIn(context?.selectedMember);
  return objectIn((memberList ?? context)?.selectedKeyMember);
}
