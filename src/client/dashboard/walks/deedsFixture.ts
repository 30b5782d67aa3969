import { settle } from "../dashboardFixture.ts";
import { currentOf, type Deed, found, type Visit } from "./deedFixture.ts";
import { forAll } from "./forAllFixture.ts";
import { inWidgets } from "./inWidgetsFixture.ts";

/** Everything that a user can choose. */
export const deeds = { ...forAll, ...inWidgets };

/** Makes the choice as a user would, and waits for all answers. */
export async function perform(visit: Visit, { kind, ...aim }: Deed): Promise<void> {
  const dashboard = currentOf(visit);
  const widget = dashboard.widgets.find(({ title }) => title === aim.of);
  // Users can only tap a widget that has loaded.
  if (widget && !widget.isLoaded) await dashboard.load(widget);
  await found(deeds[kind], kind).act(visit, aim);
  await settle();
}

/** Returns the choices that apply after the last one, in their order. */
export function follow(chosen: readonly Deed[], last: Deed): readonly Deed[] {
  const { replaces, undoes } = deeds[last.kind] ?? {};
  const undone = chosen.findLast((deed, place) => undoes?.(deed, last, chosen.slice(place + 1)));
  const others = chosen.filter((deed) => deed !== undone && !replaces?.(deed, last));
  return undone ? others : [...others, last];
}
