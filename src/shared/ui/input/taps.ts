/** Systems wait so long for the second half of a double tap, from the end of the first one. */
const DOUBLE_TAP_MS = 300;
/** By then a page has heard all that was tapped before, and a device whose clocks disagree does no harm. */
const HEARD_MS = 500;
/** Until a hand heeds what the eyes have seen. */
const REACTION_MS = 300;
/** A finger comes down again about here. */
const REACH_PX = 30;
/** The first click of two counts as 1. Whoever goes on clicking means what is there each time. */
const SECOND_HALF = 2;
/** Grids draw these anew, also for a tick. They stay what they are as long as they say the same. */
const CELLS = "[role=gridcell], [role=rowheader]";
/** What can be tapped twice although what it shows is drawn anew after the first time. */
const CONTROLS = "button, a, input, label, li, [role]";

/** A finger or a mouse that came down. */
interface Press {
  readonly event: PointerEvent;
  /** How many taps have followed each other on the same thing. */
  count: number;
  /** The one before was a tap, too, and has not only stopped a list that rolled. */
  readonly followsClick: boolean;
  liftedAt: number;
  /** Its click has come. */
  isOver: boolean;
}

/** The last one. None once it has become a scroll. */
let press: Press | undefined;
/** Around these parts, the page of others hears all taps as they are. */
let ours = "body";

interface Hit {
  readonly control: Element;
  /** What a cell has said. */
  readonly text: string | undefined;
  readonly x: number;
  readonly y: number;
}

/** What a tap is for after another one: the same thing, one beside it, or what lies there by now. */
type Aim = "same" | "beside" | "changed";

/**
 * The second half of a double tap is for what the first half has hit. Where something else lies there
 * by now, it does nothing in these parts of the page, which a selector names.
 */
export function ignoreStrayTaps(parts: string): void {
  ours = parts;
  let first: Hit | undefined;
  const check = (event: MouseEvent) => {
    const { type, target } = event;
    if (!(target instanceof Element)) return;
    const isOurs = target.closest(ours) !== null;
    const aim = first && findAim(first, target);
    if (isOurs) putRight(event, aim);
    if (press && type === "click") press.isOver = true;
    const isSecondHalf = event.detail === SECOND_HALF && type !== "mousedown";
    if (isOurs && isSecondHalf && (aim === "changed" || isSingle(event))) stop(event);
    if (event.detail === 1) first = findHit(event, target);
  };
  addEventListener("pointerdown", begin, true);
  addEventListener("pointerup", lift, true);
  addEventListener("pointercancel", drop, true);
  for (const type of ["mousedown", "click", "dblclick"] as const) {
    addEventListener(type, check, true);
  }
}

function begin(event: PointerEvent): void {
  if (!event.isPrimary) return;
  const followsClick = press?.isOver === true;
  const count = press && followsClick && follows(press, event) ? press.count + 1 : 1;
  press = { event, count, followsClick, liftedAt: event.timeStamp, isOver: false };
}

function lift({ isPrimary, timeStamp }: PointerEvent): void {
  if (press && isPrimary) press.liftedAt = timeStamp;
}

function drop(): void {
  press = undefined;
}

function follows(last: Press, event: PointerEvent): boolean {
  return event.timeStamp - last.liftedAt < DOUBLE_TAP_MS && isNear(last.event, event);
}

function isNear(last: MouseEvent, { clientX, clientY }: MouseEvent): boolean {
  return Math.hypot(clientX - last.clientX, clientY - last.clientY) < REACH_PX;
}

/**
 * On iPhones and iPads, each click of a finger says that it is the first one and was made just now,
 * however quickly it followed and however long it had to wait for a busy page. Other browsers also count
 * what was no tap. Its press knows better.
 */
function putRight(event: MouseEvent, aim: Aim | undefined): void {
  // Screen readers click without a finger on the page.
  if (!press || !isFinger(press) || press.isOver || event.detail === 0) return;
  // Rows of a grid are closer to each other than the two halves of some double taps.
  if (aim === "beside") press.count = 1;
  const { count, liftedAt } = press;
  Object.defineProperties(event, { detail: { value: count }, timeStamp: { value: liftedAt } });
}

/** A double tap of which the browser alone knows. */
function isSingle({ type }: MouseEvent): boolean {
  return type === "dblclick" && press?.followsClick === false && isFinger(press);
}

/** Or a pen. Systems let their users choose how quick a double click is, but no double tap. */
function isFinger({ event }: Press): boolean {
  return event.pointerType !== "mouse";
}

/** A mask that goes while somebody taps on it was never meant. */
function findHit({ clientX: x, clientY: y }: MouseEvent, target: Element): Hit | undefined {
  return target.closest(".load-mask") ? undefined : hitOn(target, x, y);
}

function hitOn(target: Element, x: number, y: number): Hit {
  const control = findControl(target);
  const text = control.matches(CELLS) ? control.textContent : undefined;
  return { control, text, x, y };
}

function findControl(target: Element): Element {
  const control = target.closest(CELLS) ?? target.closest(CONTROLS) ?? target;
  return (control instanceof HTMLLabelElement && control.control) || control;
}

function findAim({ control, text, x, y }: Hit, target: Element): Aim {
  const hit = findControl(target);
  if (control.contains(hit)) return "same";
  const there = findControl(document.elementFromPoint(x, y) ?? document.body);
  if (!control.contains(there) && there.textContent !== text) return "changed";
  return there.contains(hit) ? "same" : "beside";
}

function stop(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

/**
 * Something else lies under the finger now. While a page is busy, taps have to wait: those that were
 * made before this could be seen were meant for what was there, and count for nothing. If it has been
 * awaited, neither does one that was on its way to the place of the last: nothing had happened there yet.
 */
export function ignoreEarlierTaps({ wasAwaited = false } = {}): void {
  const before = wasAwaited ? press?.event : undefined;
  const heard = new AbortController();
  let seenAt = Number.POSITIVE_INFINITY;
  const ignore = (event: MouseEvent) => {
    if (event.target instanceof Element && !event.target.closest(ours)) return;
    // Keys and scripts click without a place on the screen.
    const isTap = event.isTrusted && event.detail > 0;
    const heededAt = before && isAgain(before, event) ? seenAt + REACTION_MS : seenAt;
    const isEarly = event.timeStamp < heededAt || beganElsewhere(event, seenAt);
    if (isTap && isEarly) stop(event);
  };
  addEventListener("click", ignore, { capture: true, signal: heard.signal });
  // It is drawn right after this. Timers would have to wait for a page that goes on to be busy.
  requestAnimationFrame(() => {
    seenAt = performance.now();
    setTimeout(() => heard.abort(), HEARD_MS);
  });
}

/** The finger has come down before this could be seen, and on something else. */
function beganElsewhere(click: MouseEvent, seenAt: number): boolean {
  // Screen readers click without a finger.
  if (!press || press.liftedAt !== click.timeStamp || press.event.timeStamp >= seenAt) return false;
  const { target, clientX: x, clientY: y } = press.event;
  if (!(target instanceof Element && click.target instanceof Element)) return false;
  return findAim(hitOn(target, x, y), click.target) === "changed";
}

/** At the same place, where something else lies by now: "Back" may well be meant twice. */
function isAgain(last: PointerEvent, event: MouseEvent): boolean {
  const control = last.target instanceof Element ? last.target.closest("button") : null;
  return !(control && event.composedPath().includes(control)) && isNear(last, event);
}

/** The release of what was held or dragged is no tap, whatever lies beneath it. The next press counts again. */
export function ignoreRelease(): void {
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  const end = () => ended.abort();
  // Scripts click, too, such as to save what was moved.
  addEventListener("click", (event) => event.isTrusted && stop(event), options);
  // Android would mark a word of what has opened there, and offer to copy it.
  addEventListener("selectstart", stop, options);
  for (const type of ["click", "pointerdown", "keydown"]) addEventListener(type, end, options);
}

/** For a control of which a double click means one: what it does, without the second half of two. */
export function ignoreSecondHalf<Click extends Pick<MouseEvent, "detail">>(
  act: ((click: Click) => void) | undefined,
) {
  return (click: Click): void => {
    if (click.detail !== SECOND_HALF) act?.(click);
  };
}

/** For answers to questions: whoever goes on tapping where one has appeared has not read it. */
export function ignoreFurtherTaps(act: () => void) {
  return ({ detail }: Pick<MouseEvent, "detail">): void => {
    if (detail <= 1) act();
  };
}
