import { settle } from "../dashboardFixture.ts";
import { currentOf, type Deed, found, type Visit } from "./deedFixture.ts";
import { forAll } from "./forAllFixture.ts";
import { inWidgets } from "./inWidgetsFixture.ts";

/** All that somebody can choose. */
export const deeds = { ...forAll, ...inWidgets };

/** Does it as by taps, and waits for all answers. */
export async function perform(visit: Visit, { kind, ...aim }: Deed): Promise<void> {
  const dashboard = currentOf(visit);
  const widget = dashboard.widgets.find(({ title }) => title === aim.of);
  // Nobody taps what has not come.
  if (widget && !widget.isLoaded) await dashboard.load(widget);
  await found(deeds[kind], kind).act(visit, aim);
  await settle();
}

/** What counts of all that was chosen, in its order, once this is chosen, too. */
export function follow(chosen: readonly Deed[], last: Deed): readonly Deed[] {
  const { replaces, undoes } = deeds[last.kind] ?? {};
  const undone = chosen.findLast((deed, place) => undoes?.(deed, last, chosen.slice(place + 1)));
  const others = chosen.filter((deed) => deed !== undone && !replaces?.(deed, last));
  return undone ? others : [...others, last];
}
