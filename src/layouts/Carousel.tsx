import { observer } from "mobx-react-lite";
import { type CSSProperties, type ReactNode, useRef } from "react";
import type { Texts } from "../text/texts.ts";
import { classNames } from "../ui/classNames.ts";
import type { Widget } from "../widgets/Widget.ts";
import { IndicatorBar } from "./IndicatorBar.tsx";
import type { Slot } from "./Layout.ts";
import "./carousel.css";

type Props = {
  slot: Slot;
  texts: Texts;
  onTurn: (position: number) => void;
  drawWidget: (widget: Widget, isActive: boolean) => ReactNode;
};

/**
 * The widgets of a slot side by side, of which one is seen. All of them stay in the page as they
 * are. Only the bar below them turns to another, so that charts and grids keep their own gestures.
 */
export const Carousel = observer(function Carousel({ slot, texts, onTurn, drawWidget }: Props) {
  const track = useRef<HTMLDivElement>(null);
  const { widgets, position } = slot;
  return (
    <div className="widget-carousel">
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
      {widgets.length > 1 && (
        <IndicatorBar slot={slot} label={texts.WIDGETS} track={track} onTurn={onTurn} />
      )}
    </div>
  );
});
