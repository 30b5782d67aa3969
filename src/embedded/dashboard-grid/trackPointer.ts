/** A finger that only taps still moves this much, in pixels. */
const TAP_SLACK = 3;

interface Handlers {
  readonly onStart: () => void;
  /** How far the pointer is from where it was pressed. */
  readonly onMove: (distance: { x: number; y: number }) => void;
  /** Only after it has moved. */
  readonly onEnd: (event: PointerEvent) => void;
}

/**
 * Follows a pointer from its press until it is released, or the signal ends that. A press without a
 * movement stays a tap.
 */
export function trackPointer(
  press: PointerEvent,
  element: HTMLElement,
  ended: AbortSignal,
  { onStart, onMove, onEnd }: Handlers,
): void {
  const released = new AbortController();
  const signal = AbortSignal.any([ended, released.signal]);
  let hasMoved = false;
  const move = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return;
    const distance = { x: event.clientX - press.clientX, y: event.clientY - press.clientY };
    if (!hasMoved && Math.hypot(distance.x, distance.y) <= TAP_SLACK) return;
    // Not earlier, or taps in the content would miss their buttons.
    if (!hasMoved) {
      element.setPointerCapture(event.pointerId);
      onStart();
    }
    hasMoved = true;
    onMove(distance);
  };
  const end = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return;
    released.abort();
    if (!hasMoved) return;
    swallowClick();
    onEnd(event);
  };
  window.addEventListener("pointermove", move, { signal });
  window.addEventListener("pointerup", end, { signal });
  window.addEventListener("pointercancel", end, { signal });
  // The browser would rather select texts, or drag pictures and links to somewhere else.
  window.addEventListener("selectstart", (event) => event.preventDefault(), { signal });
  window.addEventListener("dragstart", (event) => event.preventDefault(), { signal });
}

/** The release of a dragged thing is followed by a click that nobody meant. */
function swallowClick(): void {
  const stop = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
  };
  window.addEventListener("click", stop, { capture: true, once: true });
  setTimeout(() => window.removeEventListener("click", stop, { capture: true }));
}
