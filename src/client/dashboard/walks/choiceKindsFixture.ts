import { waitForAnswers } from "../dashboardFixture.ts";
import { dashboardChoices } from "./dashboardChoicesFixture.ts";
import { currentOf, ensureFound, type OpenedSample, type UserChoice } from "./userChoiceFixture.ts";
import { widgetChoices } from "./widgetChoicesFixture.ts";

/** All kinds of choices that a user can make in a dashboard. */
export const choiceKinds = { ...dashboardChoices, ...widgetChoices };

/** Makes the choice as a user would, and waits for all answers. */
export async function makeChoice(visit: OpenedSample, { kind, ...aim }: UserChoice): Promise<void> {
  const dashboard = currentOf(visit);
  const widget = dashboard.widgets.find(({ title }) => title === aim.of);
  // Users can only tap a widget after it has loaded.
  if (widget && !widget.isLoaded) await dashboard.reloadFailedWidget(widget);
  await ensureFound(choiceKinds[kind], kind).act(visit, aim);
  await waitForAnswers();
}

/** Adds a choice to the list, and removes those that it replaces or reverts. */
export function addChoice(chosen: readonly UserChoice[], last: UserChoice): readonly UserChoice[] {
  const { replaces, reverts } = choiceKinds[last.kind] ?? {};
  const reverted = chosen.findLast((choice, place) =>
    reverts?.(choice, last, chosen.slice(place + 1)),
  );
  const others = chosen.filter((choice) => choice !== reverted && !replaces?.(choice, last));
  return reverted ? others : [...others, last];
}
