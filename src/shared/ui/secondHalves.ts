import { describeTaps } from "./describeTaps.ts";

/** What can be tapped twice although what it shows is drawn anew after the first time. */
const CONTROLS = "button, a, input, label, li, [role]";

/** What the first half of a double tap has hit. */
let first: Element | undefined;

const remember = ({ detail, target }: MouseEvent): void => {
  if (detail > 1 || !(target instanceof Element)) return;
  // A mask that goes while somebody taps on it was never meant.
  first = target.closest(".load-mask") ? undefined : (target.closest(CONTROLS) ?? target);
};

/**
 * The second half of a double tap is for what the first half has hit. Where that has gone since, or
 * lies beneath or behind something else, it does nothing in this part of the page. Whoever goes on
 * tapping means what is there by now.
 */
export function ignoreStraySecondHalves(part: Element): void {
  describeTaps();
  for (const type of ["mousedown", "click"] as const) addEventListener(type, remember, true);
  const check = (event: Event) => {
    const { detail, target } = event as MouseEvent;
    if (detail !== 2 || !first || !(target instanceof Element) || isMeant(first, target)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  for (const type of ["click", "dblclick"]) part.addEventListener(type, check, true);
}

function isMeant(before: Element, target: Element): boolean {
  // Two quick taps on Back lead two steps back.
  if ([before, target].every((each) => each.closest(".back-button"))) return true;
  const isInReach = before.isConnected && !before.closest("[inert]");
  return isInReach && before.closest("dialog") === target.closest("dialog");
}
