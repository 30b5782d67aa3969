import { observer } from "mobx-react-lite";
import type { CSSProperties, ReactNode, RefObject } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Slot } from "./SlotLayout.ts";
import "../carousel.css";

type Props = {
  slot: Slot;
  /** What moves under the finger. */
  track: RefObject<HTMLDivElement | null>;
  drawWidget: (widget: Widget, isActive: boolean) => ReactNode;
};

/**
 * The widgets of a slot side by side, of which one is seen. All of them stay in the page as they
 * are. Only the bar below them turns to another, so that charts and grids keep their own gestures.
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
