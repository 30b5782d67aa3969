import type { ReactNode } from "react";
import { ComparedDatesBar } from "./dates/ComparedDates.tsx";
import type { Interaction } from "./Interaction.ts";
import { SpawnedBar } from "./spawn/SpawnedPage.tsx";
import { SelectionToolbar } from "./toolbar/SelectionToolbar.tsx";

/**
 * Returns the toolbar that replaces the dashboard's own, if any. While rows or dates are selected, it
 * contains `panButton`, so that the user can still scroll the page.
 */
export function interactionBar(
  { selection, dates, page, spawning }: Interaction,
  panButton: ReactNode,
): ReactNode {
  if (page === "spawnedWidgetView") return <SpawnedBar spawning={spawning} />;
  if (page === "selectedDateRanges") return <ComparedDatesBar dates={dates} />;
  return selection && <SelectionToolbar choice={selection}>{panButton}</SelectionToolbar>;
}
