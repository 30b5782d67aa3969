import { observer } from "mobx-react-lite";
import { type CSSProperties, useLayoutEffect, useState } from "react";
import type { WidgetViews } from "../../widgets/widgetViews.ts";
import type { LayoutHost } from "../LayoutHost.ts";
import { ScrollAnchor } from "../ScrollAnchor.ts";
import { useWidthObserver } from "../useWidthObserver.ts";
import { gridAreasOf } from "./layoutTypes.ts";
import type { SlotLayout } from "./SlotLayout.ts";
import { SlotView } from "./SlotView.tsx";
import "./slot-layout.css";

type Props = { layout: SlotLayout; host: LayoutHost; views: WidgetViews };

export const SlotLayoutView = observer(function SlotLayoutView({ layout, host, views }: Props) {
  const { rows, slots } = layout;
  const { areas, letters } = gridAreasOf(rows);
  const [scrollAnchor] = useState(() => new ScrollAnchor(".slot:not(.cell-filling)"));
  // biome-ignore lint/correctness/useExhaustiveDependencies: slots move when a widget fills the page.
  useLayoutEffect(scrollAnchor.restorePosition, [layout.pageFillingWidgets.length]);
  return (
    <div
      ref={useWidthObserver(scrollAnchor.restorePosition)}
      className="carousel-layout"
      style={{ "--areas": areas } as CSSProperties}
      onScroll={scrollAnchor.onScroll}
    >
      {slots.map((slot, index) => (
        <SlotView
          // biome-ignore lint/suspicious/noArrayIndexKey: slots are identified by their position.
          key={index}
          slot={slot}
          layout={layout}
          host={host}
          views={views}
          number={index + 1}
          areaName={letters[index] ?? "auto"}
        />
      ))}
    </div>
  );
});
