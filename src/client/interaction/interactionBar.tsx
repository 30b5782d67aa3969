import type { ReactNode } from "react";
import { ComparedDatesBar } from "./dates/ComparedDates.tsx";
import type { Interaction } from "./Interaction.ts";
import { SpawnedBar } from "./spawn/SpawnedPage.tsx";
import { ChoiceToolbar } from "./toolbar/ChoiceToolbar.tsx";

/**
 * What takes the place of the dashboard's toolbar, if anything does. The button that lets a finger
 * scroll is needed there too.
 */
export function interactionBar(
  { choice, dates, page, spawning }: Interaction,
  panButton: ReactNode,
): ReactNode {
  if (page === "spawnedWidgetView") return <SpawnedBar spawning={spawning} />;
  if (page === "selectedDateRanges") return <ComparedDatesBar dates={dates} />;
  return choice && <ChoiceToolbar choice={choice}>{panButton}</ChoiceToolbar>;
}
