import { useRef } from "react";

const LONG_PRESS_MS = 350;

/** Tells a long press from a tap. A finger that moves scrolls: the browser then cancels the press. */
export function useHold(onHold: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isHeld = useRef(false);
  const end = () => clearTimeout(timer.current);
  return {
    /** The click that ends a long press is no tap of its own. */
    isOver: () => isHeld.current,
    listeners: {
      onPointerDown: () => {
        end();
        isHeld.current = false;
        timer.current = setTimeout(() => {
          isHeld.current = true;
          onHold();
        }, LONG_PRESS_MS);
      },
      onPointerUp: end,
      onPointerCancel: end,
      onPointerLeave: end,
      onContextMenu: (event: { preventDefault(): void }) => event.preventDefault(),
    },
  };
}
