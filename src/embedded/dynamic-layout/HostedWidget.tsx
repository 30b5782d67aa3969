import type { ReactNode } from "react";
import type { DynamicWidgetEntry } from "../../shared/dashboard-grid/widgetEntries.ts";
import "./hosted-widget.css";

/** A widget that its host may have drawn in an element of its own. */
export interface HostedWidget extends Omit<DynamicWidgetEntry, "renderable"> {
  readonly renderable: ReactNode | Element;
}

export function entryOf({ renderable, ...entry }: HostedWidget): DynamicWidgetEntry {
  return {
    ...entry,
    renderable: renderable instanceof Element ? <Hosted element={renderable} /> : renderable,
  };
}

/** The host's element keeps the styles of its page. */
function Hosted({ element }: { element: Element }) {
  const hold = (place: Element | null) => {
    // Put in again, it would lose the focus and how far it is scrolled.
    if (place && element.parentElement !== place) place.append(element);
  };
  return <div className="embedded-hosted" ref={hold} />;
}
