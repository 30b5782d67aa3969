export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The space that stays free between a window and the edges of its area. */
const EDGE_PX = 8;

/**
 * Returns the position of a window beside another element. For example, "tl-tr?" puts the window's top left
 * corner on the element's top right corner, and "c" means the centre. The window always stays inside its
 * area.
 */
export function alignWindow(window: Box, neighbour: Box, alignment: string, area: Box): Box {
  const [ownPoint = "c", target = "c"] = alignment.replace("?", "").split("-");
  const to = pointOf(neighbour, target);
  const from = pointOf({ ...window, left: 0, top: 0 }, ownPoint);
  return moveIntoArea({ ...window, left: to.x - from.x, top: to.y - from.y }, area);
}

export function moveIntoArea(window: Box, area: Box): Box {
  return {
    ...window,
    left: clamp(window.left, area.left + EDGE_PX, area.left + area.width - window.width - EDGE_PX),
    top: clamp(window.top, area.top + EDGE_PX, area.top + area.height - window.height - EDGE_PX),
  };
}

function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}

function pointOf({ left, top, width, height }: Box, name: string) {
  const share = (start: string, end: string) => {
    if (name.includes(start)) return 0;
    return name.includes(end) ? 1 : 0.5;
  };
  return { x: left + width * share("l", "r"), y: top + height * share("t", "b") };
}
