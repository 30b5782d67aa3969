import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import { EmptyState } from "../ui/lists/EmptyState.tsx";
import type { FrameHost } from "../widgets/FrameHost.ts";
import type { WidgetViews } from "../widgets/widgetViews.ts";
import type { Layout } from "./Layout.ts";
import { SlotView } from "./SlotView.tsx";
import "./layout.css";

type Props = { layout: Layout; host: FrameHost; views: WidgetViews };

/** The widgets of a dashboard, each in its place. */
export const LayoutView = observer(function LayoutView({ layout, host, views }: Props) {
  const { rows, slots, widgets } = layout;
  if (widgets.length === 0) {
    return <EmptyState icon="dashboardsb.svg" text={host.texts.ADD_WIDGETS_TO_LAYOUT_SUGGESTION} />;
  }
  const areas = rows.map((row) => `"${[...row].join(" ")}"`).join(" ");
  const letters = [...new Set(rows.join("").split("").sort())];
  return (
    <div className="layout-page">
      <div className="carousel-layout" style={{ "--areas": areas } as CSSProperties}>
        {slots.map((slot, index) => (
          <SlotView
            // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place.
            key={index}
            slot={slot}
            layout={layout}
            host={host}
            views={views}
            number={index + 1}
            area={letters[index] ?? "auto"}
          />
        ))}
      </div>
    </div>
  );
});
