const OWNERS = ".embedded-view, .embedded-hosted";

/**
 * Pages put their elements elsewhere: into a tab, or at the end, to bring a window to the front. The browser
 * then forgets how far a view in them was scrolled, and tells nobody, so a grid would go on drawing the rows
 * that were in sight before. It only begins all animations anew.
 */
export function keepScrolled(view: HTMLElement): void {
  const positions = new WeakMap<Element, ScrollToOptions>();
  const note = ({ target }: Event) => {
    // What the page has put into a view is its own matter.
    const isOurs = target instanceof Element && target.closest(OWNERS) === view;
    if (!isOurs) return;
    positions.set(target, { left: target.scrollLeft, top: target.scrollTop, behavior: "instant" });
  };
  const restore = ({ target }: Event) => {
    if (target !== view) return;
    for (const element of view.querySelectorAll("*")) {
      const position = positions.get(element);
      if (position) element.scrollTo(position);
    }
  };
  view.style.animation = "embedded-view-placed 1ms";
  view.addEventListener("scroll", note, { capture: true, passive: true });
  view.addEventListener("animationstart", restore);
}
