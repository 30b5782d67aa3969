import type { StoredLayout } from "../../layouts/slots/layoutTypes.ts";
import { SlotLayout } from "../../layouts/slots/SlotLayout.ts";
import type { Dashboard } from "../Dashboard.ts";
import { LayoutDraft } from "../editor/LayoutDraft.ts";

/** Where the widgets stand, in the form in which all clients keep it. */
export function describeLayout({ description, layout, widgets }: Dashboard): StoredLayout {
  const stored = description.layout ?? {};
  if (layout instanceof SlotLayout) return new LayoutDraft(stored, widgets).layout;
  // A free grid is one slot to those who know only slots.
  const contains = [{ widgetIds: widgets.map(({ id }) => id) }];
  return {
    ...stored,
    layoutType: "dl",
    layoutStructure: { ...stored.layoutStructure, orientation: "horizontal", contains },
  };
}
