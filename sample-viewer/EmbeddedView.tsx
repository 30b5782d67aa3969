import { type ReactElement, useLayoutEffect, useRef } from "react";
import type { Viewer } from "./Viewer.ts";

type Props = {
  /** One of `EmbeddedViews`, created with `createView`. */
  view: ReactElement;
  viewer: Viewer;
  className?: string;
};

/** Shows one of the embedded views, which are loaded separately from this page. */
export function EmbeddedView({ view, viewer, className = "viewer-embedded" }: Props) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { mount, createView, states } = EmbeddedViews;
    const { hostApi, dashboard } = viewer;
    const surroundings = { hostApi, dashboardRecord: dashboard?.record };
    if (element.current) mount(createView(states.AppState, surroundings, view), element.current);
  });
  useLayoutEffect(() => {
    const { current } = element;
    return () => {
      if (current) EmbeddedViews.unmount(current);
    };
  }, []);
  return <div ref={element} className={className} />;
}
