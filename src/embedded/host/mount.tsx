import { type ReactNode, StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { uuid } from "../../shared/core/uuid.ts";
import { MissedEvents } from "./events.ts";
import type { PageEvents } from "./hostPage.ts";
import { keepScrolled } from "./keepScrolled.ts";
import "./mount.css";

interface Mounted {
  readonly root: Root;
  /** The view's own element, as those of the page belong to the page. */
  readonly place: Element;
  readonly missed: Partial<PageEvents>;
}

/** Pages may be made with the same library, or have two copies of our views. Each counts its ids anew. */
const identifierPrefix = `v${uuid().slice(0, 4)}-`;

/** Draws in an element of the page, with ids that nothing else there has. */
export function makeRoot(place: Element): Root {
  return createRoot(place, { identifierPrefix });
}

const mounted = new WeakMap<Element, Mounted>();

/**
 * Shows a view in an element of the page. There again, it gets what is new, and keeps its state. It
 * may have been awaited there, and have missed what the page has told it.
 */
export function mount(view: ReactNode, target: Element, told: Partial<PageEvents> = {}): void {
  const { root, place, missed } = mounted.get(target) ?? begin(target, told);
  // A page may have emptied its element meanwhile.
  if (place.parentElement !== target) target.append(place);
  root.render(
    <StrictMode>
      <MissedEvents value={missed}>{view}</MissedEvents>
    </StrictMode>,
  );
}

/** Ends what is mounted there, and what it holds open. */
export function unmount(target: Element): void {
  const { root, place } = mounted.get(target) ?? {};
  mounted.delete(target);
  place?.remove();
  // Views call the page while they are drawn, and that may be its answer.
  queueMicrotask(() => root?.unmount());
}

function begin(target: Element, missed: Partial<PageEvents>): Mounted {
  const place = makePlace();
  keepScrolled(place);
  const made = { root: makeRoot(place), place, missed };
  mounted.set(target, made);
  return made;
}

/** The element around a view, wherever it stands in the page. */
export function makePlace(): HTMLElement {
  const place = document.createElement("div");
  // Browsers that translate the page would put texts of their own in place of those that are drawn
  // here, and old figures would stay. Some know the class alone.
  place.className = "embedded-view notranslate";
  place.translate = false;
  // In what is checked, iPads write curly quotes, and no name is found by these.
  place.spellcheck = false;
  return place;
}
