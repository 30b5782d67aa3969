const OWNERS = ".embedded-view, .embedded-hosted";

/**
 * Restores the scroll positions in a view after the host page has moved its element, for example into a tab.
 * The browser resets them without a scroll event, so a grid would still show the rows of the old position. A
 * move also restarts all animations, which is how this function detects it.
 */
export function preserveScrollOnMove(view: HTMLElement): void {
  const positions = new WeakMap<Element, ScrollToOptions>();
  const savePosition = ({ target }: Event) => {
    // Ignore elements that the host page has put into the view.
    const isOurs = target instanceof Element && target.closest(OWNERS) === view;
    if (!isOurs) return;
    positions.set(target, { left: target.scrollLeft, top: target.scrollTop, behavior: "instant" });
  };
  const restorePositions = ({ target }: Event) => {
    if (target !== view) return;
    for (const element of view.querySelectorAll("*")) {
      const position = positions.get(element);
      if (position) element.scrollTo(position);
    }
  };
  view.style.animation = "embedded-view-placed 1ms";
  view.addEventListener("scroll", savePosition, { capture: true, passive: true });
  view.addEventListener("animationstart", restorePositions);
}
