import { useLayoutEffect, useRef } from "react";
import type { ViewName } from "../src/embedded/main.tsx";
import type { Viewer } from "./Viewer.ts";

type Props = { name: string; properties: object; viewer: Viewer; className?: string };

/** One of the views, which are drawn by a bundle of their own. */
export function EmbeddedView({ name, properties, viewer, className }: Props) {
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
    if (place) {
      EmbeddedViews.draw(place, name as ViewName, properties, {
        hostApi,
        dashboardRecord: dashboard?.record,
        selectedWidgetId: viewer.chosenId,
      });
    }
  });
  return <div ref={element} className={className ?? "viewer-embedded"} />;
}
