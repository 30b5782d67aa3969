import { observer } from "mobx-react-lite";
import type { CSSProperties, ReactNode, RefObject } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Slot } from "./SlotLayout.ts";
import "../carousel.css";

type Props = {
  slot: Slot;
  /** The element with the widgets, which follows the finger during a drag. */
  track: RefObject<HTMLDivElement | null>;
  drawWidget: (widget: Widget, isActive: boolean) => ReactNode;
};

/**
 * Shows one widget of a slot. The others stay beside it in the page, so that charts and scroll positions
 * don't change.
 * The user swipes on the bar below, because charts and grids need swipes themselves.
 */
export const Carousel = observer(function Carousel({ slot, track, drawWidget }: Props) {
  const { widgets, position } = slot;
  return (
    <div ref={track} className="carousel-track">
      {widgets.map((widget, index) => (
        <div
          key={widget.recordId}
          className={classNames("carousel-item", index === position && "carousel-item-active")}
          style={{ "--offset": index - position } as CSSProperties}
          inert={index !== position}
        >
          {drawWidget(widget, index === position)}
        </div>
      ))}
    </div>
  );
});
