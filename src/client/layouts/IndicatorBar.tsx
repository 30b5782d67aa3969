import { type KeyboardEvent, type PointerEvent, type RefObject, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { swipeDirectionOf } from "./swipe.ts";

type Props = {
  /** The titles of all widgets or tabs in the carousel. */
  titles: readonly string[];
  position: number;
  label: string;
  /** The element with the items, which follows the finger during a drag. */
  track: RefObject<HTMLDivElement | null>;
  onSelect: (position: number) => void;
};

/** Any shorter movement is a tap. */
const TAP_PX = 16;
/** With more items than this, a number replaces the dots. */
const MAX_DOTS = 12;
/** Beyond the first or the last item, the content moves by only this share of the drag. */
const OVERSCROLL_SHARE = 0.25;

/** Shows which item of a carousel is visible. A swipe, a tap or an arrow key changes it. */
export function IndicatorBar(props: Props) {
  const { titles, position, label, track, onSelect } = props;
  const start = useRef<{ x: number; time: number }>(undefined);

  const moveTrack = (distancePx: number | undefined) => {
    const isOutside = titles[position - Math.sign(distancePx ?? 0)] === undefined;
    const shift = (distancePx ?? 0) * (isOutside ? OVERSCROLL_SHARE : 1);
    track.current?.style.setProperty("--drag", `${shift}px`);
    track.current?.classList.toggle("carousel-dragged", distancePx !== undefined);
  };
  const continueDrag = (event: PointerEvent) => {
    if (start.current) moveTrack(event.clientX - start.current.x);
  };
  const endDrag = (event: PointerEvent) => {
    if (!start.current) return;
    const distancePx = event.clientX - start.current.x;
    const durationMs = event.timeStamp - start.current.time;
    start.current = undefined;
    moveTrack(undefined);
    // Ignore this drag: the browser uses it to scroll, or the mouse button was released outside the window.
    if (event.type !== "pointerup") return;
    const bar = event.currentTarget;
    const widthPx = bar.clientWidth;
    const isTap = Math.abs(distancePx) < TAP_PX;
    // A tap selects the next item in the direction of the tapped dot.
    const activeDot = (bar.querySelector(".carousel-dot-active") ?? bar).getBoundingClientRect();
    const tapDirection = event.clientX < activeDot.left + activeDot.width / 2 ? -1 : 1;
    onSelect(
      position + (isTap ? tapDirection : swipeDirectionOf({ distancePx, durationMs, widthPx })),
    );
  };
  const handleKey = ({ key, altKey, metaKey }: KeyboardEvent) => {
    // With these keys, the browser goes back or forward.
    if (altKey || metaKey) return;
    if (key === "ArrowLeft") onSelect(position - 1);
    if (key === "ArrowRight") onSelect(position + 1);
  };

  return (
    <div
      className="carousel-indicator"
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={1}
      aria-valuemax={titles.length}
      aria-valuenow={position + 1}
      aria-valuetext={titles[position]}
      onKeyDown={handleKey}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = { x: event.clientX, time: event.timeStamp };
      }}
      onPointerMove={continueDrag}
      onPointerUp={endDrag}
      // If the drag scrolls the page, Safari fires only this event.
      onPointerCancel={endDrag}
      onLostPointerCapture={endDrag}
    >
      {titles.length > MAX_DOTS
        ? `${position + 1} / ${titles.length}`
        : titles.map((_, index) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: dots are identified by their position.
              key={index}
              className={classNames("carousel-dot", index === position && "carousel-dot-active")}
            />
          ))}
    </div>
  );
}
