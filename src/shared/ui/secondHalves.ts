import { describeTaps } from "./describeTaps.ts";

/** What can be tapped twice although what it shows is drawn anew after the first time. */
const CONTROLS = "button, a, input, label, li, [role]";

interface Hit {
  readonly element: Element;
  readonly x: number;
  readonly y: number;
}

/** The first click of two counts as 1. Whoever goes on clicking means what is there each time. */
const SECOND_HALF = 2;

/** For a control of which a double click means one: what it does, without the second half of two. */
export function ignoreSecondHalf<Click extends Pick<MouseEvent, "detail">>(
  act: ((click: Click) => void) | undefined,
) {
  return (click: Click): void => {
    if (click.detail !== SECOND_HALF) act?.(click);
  };
}

/**
 * The second half of a double tap is for what the first half has hit. Where something else lies there
 * by now, it does nothing in these parts of the page, which a selector names.
 */
export function ignoreStraySecondHalves(parts: string): void {
  describeTaps(parts);
  let first: Hit | undefined;
  const check = (event: MouseEvent) => {
    const { type, detail, target, clientX, clientY } = event;
    if (!(target instanceof Element)) return;
    if (detail === 1) {
      // A mask that goes while somebody taps on it was never meant.
      const isMask = target.closest(".load-mask");
      const element = target.closest(CONTROLS) ?? target;
      first = isMask ? undefined : { element, x: clientX, y: clientY };
    }
    const isSecondHalf = detail === SECOND_HALF && type !== "mousedown" && target.closest(parts);
    if (!isSecondHalf || !first || isMeant(first, target)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  for (const type of ["mousedown", "click", "dblclick"] as const) {
    addEventListener(type, check, true);
  }
}

function isMeant({ element, x, y }: Hit, target: Element): boolean {
  return [target, document.elementFromPoint(x, y)].some((each) => element.contains(each));
}
