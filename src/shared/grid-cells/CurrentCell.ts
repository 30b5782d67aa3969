interface NamedElements {
  idOf(element: Element): string;
}

/** The cell that keys are meant for. The grid as a whole has the focus, and names this cell. */
export class CurrentCell {
  element: Element | undefined;

  mark(scroller: Element, element: Element | undefined, names: NamedElements): void {
    if (element === this.element) return;
    this.element?.removeAttribute("data-current");
    this.element = element;
    scroller.removeAttribute("aria-activedescendant");
    if (!element) return;
    element.setAttribute("data-current", "");
    // The header of a column that has just come into view.
    element.removeAttribute("aria-hidden");
    scroller.setAttribute("aria-activedescendant", names.idOf(element));
  }
}
