import { type MouseEvent, type PointerEvent, useEffect, useState } from "react";
import { LongPress } from "./LongPress.ts";

/**
 * Returns the listeners for an element that reacts to a long press, a right click or the menu key. If
 * `onLongPress` returns false, the long press counts as a tap.
 */
export function useLongPress(onLongPress: (element: Element) => unknown) {
  const [press] = useState(() => new LongPress());
  // The element may be removed during a press. It then gets no event when the finger is lifted.
  useEffect(() => press.reset, [press]);
  const makeHandler = (element: Element) => () => onLongPress(element) !== false;
  return {
    onPointerDown: (event: PointerEvent) =>
      press.startWaiting(event, makeHandler(event.currentTarget)),
    onPointerMove: press.handlePointerMove,
    onPointerUp: press.handlePointerUp,
    onPointerCancel: press.reset,
    onContextMenu: (event: MouseEvent) =>
      press.handleContextMenu(event, makeHandler(event.currentTarget)),
  };
}
