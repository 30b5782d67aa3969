/** The longest pause between the two halves of a double tap. Operating systems use the same. */
const DOUBLE_TAP_MS = 300;
/**
 * After this time, the page has received all earlier taps, and no more are ignored. Otherwise, a device could
 * ignore all taps if its events and scripts have different clocks.
 */
const LATE_TAPS_MS = 500;
/** The time that users need to react to what they see. */
const REACTION_MS = 300;
/** The largest distance between the two halves of a double tap. */
const DOUBLE_TAP_DISTANCE_PX = 30;
/**
 * The `detail` of the second click of a double click. Further clicks have higher numbers, and always count.
 */
const SECOND_CLICK = 2;
/**
 * Grids replace their cells very often, even when the user only ticks one. A cell with the same text counts
 * as the same cell.
 */
const CELL_SELECTOR = "[role=gridcell], [role=rowheader]";
/** Elements that stay the same for the user even if their content is redrawn after the first tap. */
const CONTROL_SELECTOR = "button, a, input, label, li, [role]";

/** A finger or a mouse button that was pressed. */
interface Press {
  readonly event: PointerEvent;
  /** The number of quick taps on the same control, including this one. */
  count: number;
  /** Whether the previous press was a tap, and didn't only stop a scrolling list. */
  readonly followsClick: boolean;
  liftedAt: number;
  /** Whether the click of this press has arrived. */
  hasClicked: boolean;
}

/** The last press. Undefined if it has turned into scrolling. */
let press: Press | undefined;
/** Selects the parts of the page in which taps are checked. All other parts get each tap unchanged. */
let checkedParts = "body";

interface Hit {
  readonly control: Element;
  /** The text of the cell, if a cell was tapped. */
  readonly text: string | undefined;
  readonly x: number;
  readonly y: number;
}

/**
 * What a tap hits after a previous one: the same control, one beside it, or something that has appeared at
 * the same position.
 */
type HitRelation = "same" | "beside" | "changed";

/**
 * Ignores the second half of a double tap if something else has appeared there after the first half. Only
 * applies to parts of the page that match the selector.
 */
export function ignoreStrayTaps(selector: string): void {
  checkedParts = selector;
  let firstHit: Hit | undefined;
  const check = (event: MouseEvent) => {
    const { type, target } = event;
    if (!(target instanceof Element)) return;
    const isInCheckedPart = target.closest(checkedParts) !== null;
    const relation = firstHit && compareWithHit(firstHit, target);
    if (isInCheckedPart) correctClickDetails(event, relation);
    if (press && type === "click") press.hasClicked = true;
    const isSecondHalf = event.detail === SECOND_CLICK && type !== "mousedown";
    if (isInCheckedPart && isSecondHalf && (relation === "changed" || isFalseDoubleTap(event)))
      suppressEvent(event);
    if (event.detail === 1) firstHit = findHit(event, target);
  };
  addEventListener("pointerdown", recordPress, true);
  addEventListener("pointerup", recordRelease, true);
  addEventListener("pointercancel", forgetPress, true);
  for (const type of ["mousedown", "click", "dblclick"] as const) {
    addEventListener(type, check, true);
  }
}

function recordPress(event: PointerEvent): void {
  if (!event.isPrimary) return;
  const followsClick = press?.hasClicked === true;
  const count = press && followsClick && isQuickRepeat(press, event) ? press.count + 1 : 1;
  press = { event, count, followsClick, liftedAt: event.timeStamp, hasClicked: false };
}

function recordRelease({ isPrimary, timeStamp }: PointerEvent): void {
  if (press && isPrimary) press.liftedAt = timeStamp;
}

function forgetPress(): void {
  press = undefined;
}

function isQuickRepeat(last: Press, event: PointerEvent): boolean {
  return event.timeStamp - last.liftedAt < DOUBLE_TAP_MS && isNear(last.event, event);
}

function isNear(last: MouseEvent, { clientX, clientY }: MouseEvent): boolean {
  return Math.hypot(clientX - last.clientX, clientY - last.clientY) < DOUBLE_TAP_DISTANCE_PX;
}

/**
 * Corrects the `detail` of a click, which is the number of quick clicks, and its `timeStamp`. iPhones and
 * iPads report each click as the first one, and with the current time, even if it had to wait for a busy
 * page. Other browsers also count presses that were no taps.
 */
function correctClickDetails(event: MouseEvent, relation: HitRelation | undefined): void {
  // Only correct clicks by a finger. Screen readers click without a press.
  if (!press || !isFinger(press) || press.hasClicked || event.detail === 0) return;
  // Two quick taps on neighbouring rows of a grid are not a double tap, even if they are close to each other.
  if (relation === "beside") press.count = 1;
  const { count, liftedAt } = press;
  Object.defineProperties(event, { detail: { value: count }, timeStamp: { value: liftedAt } });
}

/** Whether the browser reports a double tap, although the first press was no tap. */
function isFalseDoubleTap({ type }: MouseEvent): boolean {
  return type === "dblclick" && press?.followsClick === false && isFinger(press);
}

/**
 * Also true for pens. Clicks of a mouse need no correction, because the browser knows the speed that the user
 * has set for double clicks.
 */
function isFinger({ event }: Press): boolean {
  return event.pointerType !== "mouse";
}

/**
 * Ignores the load mask. If it disappears while the user is tapping, the taps were meant for what is below.
 */
function findHit({ clientX: x, clientY: y }: MouseEvent, target: Element): Hit | undefined {
  return target.closest(".load-mask") ? undefined : makeHit(target, x, y);
}

function makeHit(target: Element, x: number, y: number): Hit {
  const control = findControl(target);
  const text = control.matches(CELL_SELECTOR) ? control.textContent : undefined;
  return { control, text, x, y };
}

function findControl(target: Element): Element {
  const control = target.closest(CELL_SELECTOR) ?? target.closest(CONTROL_SELECTOR) ?? target;
  return (control instanceof HTMLLabelElement && control.control) || control;
}

function compareWithHit({ control, text, x, y }: Hit, target: Element): HitRelation {
  const hit = findControl(target);
  if (control.contains(hit)) return "same";
  const controlAtPosition = findControl(document.elementFromPoint(x, y) ?? document.body);
  if (!control.contains(controlAtPosition) && controlAtPosition.textContent !== text)
    return "changed";
  return controlAtPosition.contains(hit) ? "same" : "beside";
}

function suppressEvent(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

/**
 * Call when something else has appeared under the finger. Ignores taps that were made before the new content
 * was visible, and arrive late because the page was busy. With `hasUserWaited`, a tap at the position of the
 * last one is ignored a little longer: the user may have tapped again because nothing had happened yet.
 */
export function ignoreEarlierTaps({ hasUserWaited = false } = {}): void {
  const lastPress = hasUserWaited ? press?.event : undefined;
  const controller = new AbortController();
  let visibleSince = Number.POSITIVE_INFINITY;
  const ignore = (event: MouseEvent) => {
    if (event.target instanceof Element && !event.target.closest(checkedParts)) return;
    // Clicks from keys have a `detail` of 0, and clicks from scripts are not trusted.
    const isTap = event.isTrusted && event.detail > 0;
    const acceptedSince =
      lastPress && isRepeatedTap(lastPress, event) ? visibleSince + REACTION_MS : visibleSince;
    const isEarly = event.timeStamp < acceptedSince || startedElsewhere(event, visibleSince);
    if (isTap && isEarly) suppressEvent(event);
  };
  addEventListener("click", ignore, { capture: true, signal: controller.signal });
  // The new content is drawn right after this callback. On a busy page, a timer would run too late.
  requestAnimationFrame(() => {
    visibleSince = performance.now();
    setTimeout(() => controller.abort(), LATE_TAPS_MS);
  });
}

/** Whether the finger touched the screen before the new content was visible, and hit something else. */
function startedElsewhere(click: MouseEvent, visibleSince: number): boolean {
  // A click without its own press is from a screen reader, and always counts.
  if (!press || press.liftedAt !== click.timeStamp || press.event.timeStamp >= visibleSince)
    return false;
  const { target, clientX: x, clientY: y } = press.event;
  if (!(target instanceof Element && click.target instanceof Element)) return false;
  return compareWithHit(makeHit(target, x, y), click.target) === "changed";
}

/**
 * Whether a click is at the position of the last press, but not on the same button. A user may well want to
 * tap a button such as "Back" twice.
 */
function isRepeatedTap(last: PointerEvent, event: MouseEvent): boolean {
  const control = last.target instanceof Element ? last.target.closest("button") : null;
  return !(control && event.composedPath().includes(control)) && isNear(last, event);
}

/**
 * Call at the end of a long press or a drag. Otherwise, lifting the finger would click what is below. The
 * next press counts again.
 */
export function ignoreClickOnRelease(): void {
  const controller = new AbortController();
  const options = { capture: true, signal: controller.signal };
  const end = () => controller.abort();
  // Only ignore clicks by the user. Scripts may click as well, for example to save what was moved.
  addEventListener("click", (event) => event.isTrusted && suppressEvent(event), options);
  // Otherwise, Android would select a word in the menu or dialog that has opened there, and offer to copy it.
  addEventListener("selectstart", suppressEvent, options);
  for (const type of ["click", "pointerdown", "keydown"]) addEventListener(type, end, options);
}

/** Returns a listener for clicks that ignores the second half of a double click. */
export function ignoreSecondClick<Click extends Pick<MouseEvent, "detail">>(
  onClick: ((click: Click) => void) | undefined,
) {
  return (click: Click): void => {
    if (click.detail !== SECOND_CLICK) onClick?.(click);
  };
}

/**
 * Returns a listener for the buttons of a question. If the user is tapping quickly where the question
 * appears, ignores these taps, because the user has not read it yet.
 */
export function ignoreRepeatedTaps(onTap: () => void) {
  return ({ detail }: Pick<MouseEvent, "detail">): void => {
    if (detail <= 1) onTap();
  };
}
