import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import { classNames } from "../ui/classNames.ts";
import type { FrameHost } from "../widgets/FrameHost.ts";
import { WidgetFrame } from "../widgets/WidgetFrame.tsx";
import type { WidgetViews } from "../widgets/widgetViews.ts";
import { Carousel } from "./Carousel.tsx";
import type { Layout, Slot } from "./Layout.ts";
import { SlotHeader } from "./SlotHeader.tsx";
import { WidgetTray } from "./WidgetTray.tsx";
import "./slot.css";

export interface SlotProps {
  readonly slot: Slot;
  readonly layout: Layout;
  readonly host: FrameHost;
}

type Props = SlotProps & {
  number: number;
  /** Names the slot's place in the layout. */
  area: string;
  views: WidgetViews;
};

/** A place of the layout. An empty one keeps its space. */
export const SlotView = observer(function SlotView(props: Props) {
  const { slot, layout, host, number, area, views } = props;
  const isFilling = layout.filling === slot;
  const isCovered = layout.filling !== undefined && !isFilling;
  return (
    <section
      className={classNames(
        "widget-placeholder",
        slot.widgets.length === 0 && "slot-empty",
        isFilling && "slot-filling",
        isCovered && "slot-covered",
      )}
      data-item-id={`slot${number}`}
      style={{ "--area": area } as CSSProperties}
      inert={isCovered}
    >
      {slot.active && (
        <div className="slot-parts">
          <SlotHeader slot={slot} layout={layout} host={host} number={number} />
          <Carousel
            slot={slot}
            label={host.texts.WIDGETS}
            onTurn={(position) => layout.turn(slot, position)}
            drawWidget={(widget, isActive) => (
              <WidgetFrame
                widget={widget}
                host={host}
                views={views}
                isVisible={isActive && !isCovered}
              />
            )}
          >
            {isFilling && layout.widgets.length > 1 && (
              <WidgetTray layout={layout} label={host.texts.WIDGETS} />
            )}
          </Carousel>
        </div>
      )}
    </section>
  );
});
