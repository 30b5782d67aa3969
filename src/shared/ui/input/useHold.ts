import { type MouseEvent, type PointerEvent, useEffect, useState } from "react";
import { LongPress } from "./LongPress.ts";

/**
 * What a thing has to hear so that a long press acts on it, or whatever else asks for a menu. Where that has
 * found nothing to do, and says so by `false`, a slow finger has tapped.
 */
export function useHold(onHold: (element: Element) => unknown) {
  const [press] = useState(() => new LongPress());
  // A list that is drawn anew may lack it by now, and nobody hears there when the finger leaves.
  useEffect(() => press.drop, [press]);
  const holdOn = (element: Element) => () => onHold(element) !== false;
  return {
    onPointerDown: (event: PointerEvent) => press.start(event, holdOn(event.currentTarget)),
    onPointerMove: press.move,
    onPointerUp: press.end,
    onPointerCancel: press.drop,
    onContextMenu: (event: MouseEvent) => press.askMenu(event, holdOn(event.currentTarget)),
  };
}
