import { type ReactNode, StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";

interface Mounted {
  readonly root: Root;
  /** The view's own element, as those of the page belong to the page. */
  readonly place: Element;
}

const mounted = new WeakMap<Element, Mounted>();

/** Shows a view in an element of the page. There again, it gets what is new, and keeps its state. */
export function mount(view: ReactNode, target: Element): void {
  const { root, place } = mounted.get(target) ?? begin(target);
  // A page may have emptied its element meanwhile.
  if (place.parentElement !== target) target.append(place);
  root.render(<StrictMode>{view}</StrictMode>);
}

/** Ends what is mounted there, and what it holds open. */
export function unmount(target: Element): void {
  const { root, place } = mounted.get(target) ?? {};
  mounted.delete(target);
  place?.remove();
  // Views call the page while they are drawn, and that may be its answer.
  queueMicrotask(() => root?.unmount());
}

function begin(target: Element): Mounted {
  const place = document.createElement("div");
  place.className = "embedded-view";
  const made = { root: createRoot(place), place };
  mounted.set(target, made);
  return made;
}
