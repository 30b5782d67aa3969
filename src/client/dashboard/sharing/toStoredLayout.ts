import type { StoredLayout } from "../../layouts/slots/layoutTypes.ts";
import { SlotLayout } from "../../layouts/slots/SlotLayout.ts";
import type { Dashboard } from "../Dashboard.ts";
import { LayoutDraft } from "../editor/LayoutDraft.ts";

/** Returns the layout with the current positions of the widgets, in a format that all clients can read. */
export function toStoredLayout({ description, layout, widgets }: Dashboard): StoredLayout {
  const stored = description.layout ?? {};
  if (layout instanceof SlotLayout) return new LayoutDraft(stored, widgets).layout;
  // Other clients may only know slots, so a free grid is sent as a single slot.
  const contains = [{ widgetIds: widgets.map(({ id }) => id) }];
  return {
    ...stored,
    layoutType: "dl",
    layoutStructure: { ...stored.layoutStructure, orientation: "horizontal", contains },
  };
}
