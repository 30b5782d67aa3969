import { observer } from "mobx-react-lite";
import { type CSSProperties, type ReactNode, useRef } from "react";
import { classNames } from "../ui/classNames.ts";
import type { Widget } from "../widgets/Widget.ts";
import { IndicatorBar } from "./IndicatorBar.tsx";
import type { Slot } from "./Layout.ts";
import "./carousel.css";

type Props = {
  slot: Slot;
  /** What the widgets are called together. */
  label: string;
  onTurn: (position: number) => void;
  drawWidget: (widget: Widget, isActive: boolean) => ReactNode;
  /** Stands at the end of the bar below the widgets. */
  children?: ReactNode;
};

/**
 * The widgets of a slot side by side, of which one is seen. All of them stay in the page as they
 * are. Only the bar below them turns to another, so that charts and grids keep their own gestures.
 */
export const Carousel = observer(function Carousel(props: Props) {
  const { slot, label, onTurn, drawWidget, children } = props;
  const track = useRef<HTMLDivElement>(null);
  const { widgets, position } = slot;
  const hasOthers = widgets.length > 1;
  return (
    <>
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
      {(hasOthers || children) && (
        <footer className="carousel-bar">
          {hasOthers && <IndicatorBar slot={slot} label={label} track={track} onTurn={onTurn} />}
          {children}
        </footer>
      )}
    </>
  );
});
