import { type MouseEvent, type PointerEvent, useRef, useState } from "react";
import { LongPress } from "./LongPress.ts";

/** What a thing has to hear so that a long press acts on it, or the key and button for menus. */
export function useHold(onHold: (element: Element) => void) {
  const [press] = useState(() => new LongPress());
  const isHeld = useRef(false);
  const release = () => {
    isHeld.current = false;
  };
  return {
    onPointerDown: (event: PointerEvent) => {
      const { currentTarget } = event;
      release();
      press.start(event, () => {
        isHeld.current = true;
        onHold(currentTarget);
        return true;
      });
    },
    onPointerMove: press.move,
    onPointerUp: (event: PointerEvent) => {
      press.end(event);
      release();
    },
    onPointerCancel: press.cancel,
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault();
      press.cancel();
      // During a long press the system asks, too.
      if (!isHeld.current) onHold(event.currentTarget);
    },
  };
}
