import { isValidElement, type ReactNode } from "react";
import type { DynamicWidgetEntry } from "../../shared/dashboard-grid/widgetEntries.ts";
import type { PageComponent } from "../host/hostPage.ts";
import "./hosted-widget.css";

/** A widget that its host draws in an element of its own, or has us draw. */
export interface HostedWidget extends Omit<DynamicWidgetEntry, "renderable"> {
  readonly renderable: PageComponent | Element | ReactNode;
}

export function entryOf({ renderable, ...entry }: HostedWidget): DynamicWidgetEntry {
  if (renderable instanceof Element) {
    return { ...entry, renderable: <Hosted element={renderable} /> };
  }
  if (!isComponent(renderable)) return { ...entry, renderable };
  const { title, canBePlacedInTabGroup } = renderable;
  const element = renderable.getEl?.();
  return {
    title: typeof title === "string" ? title : undefined,
    canBePlacedInTabGroup: canBePlacedInTabGroup === true,
    ...entry,
    renderable: element && <Hosted element={element} />,
  };
}

/** What can be drawn by us is none. */
function isComponent(renderable: HostedWidget["renderable"]): renderable is PageComponent {
  const isDrawn = isValidElement(renderable) || Array.isArray(renderable);
  return typeof renderable === "object" && renderable !== null && !isDrawn;
}

/** The host's element keeps the styles of its page. */
function Hosted({ element }: { element: Element }) {
  const hold = (place: Element | null) => {
    // Put in again, it would lose the focus and how far it is scrolled.
    if (place && element.parentElement !== place) place.replaceChildren(element);
  };
  return <div className="embedded-hosted" ref={hold} />;
}
