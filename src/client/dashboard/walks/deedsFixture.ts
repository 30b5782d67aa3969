import { waitForAnswers } from "../dashboardFixture.ts";
import { currentOf, ensureFound, type OpenedSample, type UserChoice } from "./deedFixture.ts";
import { dashboardChoices } from "./forAllFixture.ts";
import { widgetChoices } from "./inWidgetsFixture.ts";

/** All kinds of choices that a user can make in a dashboard. */
export const choiceKinds = { ...dashboardChoices, ...widgetChoices };

/** Makes the choice as a user would, and waits for all answers. */
export async function makeChoice(visit: OpenedSample, { kind, ...aim }: UserChoice): Promise<void> {
  const dashboard = currentOf(visit);
  const widget = dashboard.widgets.find(({ title }) => title === aim.of);
  // Users can only tap a widget after it has loaded.
  if (widget && !widget.isLoaded) await dashboard.load(widget);
  await ensureFound(choiceKinds[kind], kind).act(visit, aim);
  await waitForAnswers();
}

/** Adds a choice to the list, and removes those that it replaces or reverts. */
export function addChoice(chosen: readonly UserChoice[], last: UserChoice): readonly UserChoice[] {
  const { replaces, undoes } = choiceKinds[last.kind] ?? {};
  const undone = chosen.findLast((deed, place) => undoes?.(deed, last, chosen.slice(place + 1)));
  const others = chosen.filter((deed) => deed !== undone && !replaces?.(deed, last));
  return undone ? others : [...others, last];
}
