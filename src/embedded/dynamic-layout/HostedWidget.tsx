import { isValidElement, type ReactNode } from "react";
import type { DynamicWidgetEntry } from "../../shared/dashboard-grid/widgetEntries.ts";
import type { PageComponent } from "../host/hostPage.ts";
import "./hosted-widget.css";

/** A widget that the host page draws in an element of its own, or that React renders here. */
export interface HostedWidget extends Omit<DynamicWidgetEntry, "renderable"> {
  readonly renderable: PageComponent | Element | ReactNode;
}

export function toWidgetEntry({ renderable, ...entry }: HostedWidget): DynamicWidgetEntry {
  if (renderable instanceof Element) {
    return { ...entry, renderable: <HostedElement element={renderable} /> };
  }
  if (!isPageComponent(renderable)) return { ...entry, renderable };
  const { title, canBePlacedInTabGroup } = renderable;
  const element = renderable.getEl?.();
  return {
    title: typeof title === "string" ? title : undefined,
    canBePlacedInTabGroup: canBePlacedInTabGroup === true,
    ...entry,
    renderable: element && <HostedElement element={element} />,
  };
}

/** Whether this is a component of the page, and not something that React can render. */
function isPageComponent(renderable: HostedWidget["renderable"]): renderable is PageComponent {
  const isDrawn = isValidElement(renderable) || Array.isArray(renderable);
  return typeof renderable === "object" && renderable !== null && !isDrawn;
}

/** Contains an element of the host page, which keeps the page's styles. */
function HostedElement({ element }: { element: Element }) {
  const insertElement = (container: Element | null) => {
    // If the element were inserted again, it would lose the focus and its scroll position.
    if (container && element.parentElement !== container) container.replaceChildren(element);
  };
  return <div className="embedded-hosted" ref={insertElement} />;
}
