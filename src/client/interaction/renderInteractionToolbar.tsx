import type { ReactNode } from "react";
import { ComparedDatesBar } from "./dates/ComparedDates.tsx";
import type { Interaction } from "./Interaction.ts";
import { MemberGridToolbar } from "./spawn/MemberGridPage.tsx";
import { SelectionToolbar } from "./toolbar/SelectionToolbar.tsx";

/**
 * Returns the toolbar that replaces the one of the dashboard, if any. The toolbar for selected rows or dates
 * also contains `panButton`, so that the user can still scroll the page.
 */
export function renderInteractionToolbar(
  { selection, selectedDates, visiblePage, memberGrid }: Interaction,
  panButton: ReactNode,
): ReactNode {
  if (visiblePage === "spawnedWidgetView") return <MemberGridToolbar memberGrid={memberGrid} />;
  if (visiblePage === "selectedDateRanges") return <ComparedDatesBar dates={selectedDates} />;
  return selection && <SelectionToolbar selection={selection}>{panButton}</SelectionToolbar>;
}
