import { type MouseEvent, type PointerEvent, useState } from "react";
import { LongPress } from "./LongPress.ts";

/** What a thing has to hear so that a long press acts on it, or whatever else asks for a menu. */
export function useHold(onHold: (element: Element) => void) {
  const [press] = useState(() => new LongPress());
  const holdOn = (element: Element) => () => {
    onHold(element);
    return true;
  };
  return {
    onPointerDown: (event: PointerEvent) => press.start(event, holdOn(event.currentTarget)),
    onPointerMove: press.move,
    onPointerUp: press.end,
    onPointerCancel: press.drop,
    onContextMenu: (event: MouseEvent) => press.askMenu(event, holdOn(event.currentTarget)),
  };
}
