/** As long as systems wait for the second half of a double tap. */
const DOUBLE_TAP_MS = 350;
/** A finger comes down again about here. */
const REACH_PX = 30;

/**
 * On iPhones and iPads, each click of a finger says that it is the first one and was made just now,
 * however quickly it followed and however long it had to wait for a busy page. Its pointer knows better,
 * and tells it in these parts of the page, which a selector names.
 */
export function describeTaps(parts: string): void {
  /** The last time that a finger or a mouse came down. Nothing once that has become a scroll. */
  let press: PointerEvent | undefined;
  /** What the last click came from. */
  let described: PointerEvent | undefined;
  let count = 0;
  let liftedAt = 0;
  const begin = (event: PointerEvent) => {
    if (!event.isPrimary) return;
    count = press && follows(press, event) ? count + 1 : 1;
    press = event;
    liftedAt = event.timeStamp;
  };
  const lift = ({ isPrimary, timeStamp }: PointerEvent) => {
    if (isPrimary) liftedAt = timeStamp;
  };
  const drop = () => {
    press = undefined;
  };
  const describe = (event: MouseEvent) => {
    // Screen readers click without a finger on the page.
    const isOwn = press?.pointerType === "touch" && press !== described;
    if (event.type === "click") described = press;
    const isOurs = event.target instanceof Element && event.target.closest(parts);
    if (!isOwn || !isOurs || event.detail !== 1) return;
    Object.defineProperties(event, { detail: { value: count }, timeStamp: { value: liftedAt } });
  };
  addEventListener("pointerdown", begin, true);
  addEventListener("pointerup", lift, true);
  addEventListener("pointercancel", drop, true);
  addEventListener("mousedown", describe, true);
  addEventListener("click", describe, true);
}

function follows(last: PointerEvent, { clientX, clientY, timeStamp }: PointerEvent): boolean {
  const distance = Math.hypot(clientX - last.clientX, clientY - last.clientY);
  return timeStamp - last.timeStamp < DOUBLE_TAP_MS && distance < REACH_PX;
}
