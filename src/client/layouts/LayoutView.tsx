import { observer } from "mobx-react-lite";
import { type UIEvent, useLayoutEffect, useRef } from "react";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import type { WidgetViews } from "../widgets/widgetViews.ts";
import { GridLayout } from "./grid/GridLayout.ts";
import { GridLayoutView } from "./grid/GridLayoutView.tsx";
import type { Layout } from "./Layout.ts";
import type { LayoutHost } from "./LayoutHost.ts";
import { SlotLayout } from "./slots/SlotLayout.ts";
import { SlotLayoutView } from "./slots/SlotLayoutView.tsx";
import "./layout.css";

type Props = { layout: Layout; host: LayoutHost; views: WidgetViews };

export const LayoutView = observer(function LayoutView({ layout, host, views }: Props) {
  const page = useRef<HTMLDivElement>(null);
  // When the user returns to a dashboard, restores the scroll position. Other dashboards start at the top.
  useLayoutEffect(() => {
    page.current?.firstElementChild?.scrollTo(0, host.scrollTop);
  }, [host]);
  const storeScrollPosition = ({ target, currentTarget }: UIEvent) => {
    const { firstElementChild: scroller } = currentTarget;
    if (scroller && target === scroller) host.setScrollTop(scroller.scrollTop);
  };
  if (layout.widgets.length === 0) {
    const { ADD_WIDGETS_TO_LAYOUT_SUGGESTION, NO_WIDGETS_AVAILABLE } = host.texts;
    const text = host.canEditLayout ? ADD_WIDGETS_TO_LAYOUT_SUGGESTION : NO_WIDGETS_AVAILABLE;
    return (
      <div className="layout-empty">
        <EmptyState icon="dashboardsb.svg" text={text} />
      </div>
    );
  }
  return (
    <div ref={page} className="layout-page" onScrollCapture={storeScrollPosition}>
      {layout instanceof SlotLayout && <SlotLayoutView layout={layout} host={host} views={views} />}
      {layout instanceof GridLayout && <GridLayoutView layout={layout} host={host} views={views} />}
    </div>
  );
});
