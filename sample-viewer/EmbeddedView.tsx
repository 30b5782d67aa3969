import { useLayoutEffect, useRef } from "react";
import type { ViewName } from "../src/embedded/main.tsx";
import type { ViewerWidget } from "./dashboard/ViewerWidget.ts";
import type { Viewer } from "./Viewer.ts";

type Props = {
  name: string;
  properties: object;
  viewer: Viewer;
  /** For the views of one widget. */
  widget?: ViewerWidget;
  className?: string;
  /** There is no such view. The user has been told. */
  onMissing?: () => void;
};

/** One of the views, which are drawn by a bundle of their own. */
export function EmbeddedView({ name, properties, viewer, widget, className, onMissing }: Props) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    // An element that was left can't be drawn in again.
    const place = document.createElement("div");
    current.append(place);
    return () => {
      EmbeddedViews.remove(place);
      place.remove();
    };
  }, []);
  useLayoutEffect(() => {
    const place = element.current?.lastElementChild;
    const { dashboard, hostApi } = viewer;
    const settings = {
      hostApi,
      dashboardRecord: dashboard?.record,
      ...(widget && { widgetRecord: widget.record }),
    };
    if (!place) return;
    try {
      EmbeddedViews.draw(place, name as ViewName, properties, settings);
    } catch (error) {
      viewer.messages.fail(error instanceof Error ? error.message : String(error));
      onMissing?.();
    }
  });
  return <div ref={element} className={className ?? "viewer-embedded"} />;
}
