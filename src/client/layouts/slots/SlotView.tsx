import { observer } from "mobx-react-lite";
import { type CSSProperties, useRef } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { WidgetFrame } from "../../widgets/frame/WidgetFrame.tsx";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";
import type { WidgetViews } from "../../widgets/widgetViews.ts";
import { Cell } from "../Cell.tsx";
import { IndicatorBar } from "../IndicatorBar.tsx";
import type { LayoutHost } from "../LayoutHost.ts";
import { Carousel } from "./Carousel.tsx";
import type { Slot, SlotLayout } from "./SlotLayout.ts";

type Props = {
  slot: Slot;
  layout: SlotLayout;
  host: LayoutHost;
  views: WidgetViews;
  number: number;
  /** The name of the slot in `grid-template-areas`. */
  areaName: string;
};

/** Shows a slot with its widgets in a carousel. An empty slot keeps its space. */
export const SlotView = observer(function SlotView(props: Props) {
  const { slot, layout, host, views, number, areaName } = props;
  const track = useRef<HTMLDivElement>(null);
  const { visibleWidget, widgets } = slot;
  const isFilling = visibleWidget !== undefined && layout.pageFillingSlot === slot;
  const isCovered = layout.pageFillingSlot !== undefined && !isFilling;
  return (
    <Cell
      layout={layout}
      host={host}
      isFilling={isFilling}
      widget={visibleWidget}
      number={number}
      hasHeader={visibleWidget !== undefined && !widgetTypeOf(visibleWidget).hidesTitle}
      itemId={`slot${number}`}
      className={classNames("slot widget-with-border", !visibleWidget && "slot-empty")}
      style={{ "--area": areaName } as CSSProperties}
      bar={
        widgets.length > 1 && (
          <IndicatorBar
            titles={widgets.map(({ title }) => title)}
            position={slot.position}
            label={host.texts.WIDGETS}
            track={track}
            onSelect={(position) => layout.showWidgetInSlot(slot, position)}
          />
        )
      }
    >
      <Carousel
        slot={slot}
        track={track}
        drawWidget={(widget, isActive) => (
          <WidgetFrame
            widget={widget}
            host={host}
            views={views}
            isVisible={isActive && !isCovered}
          />
        )}
      />
    </Cell>
  );
});
