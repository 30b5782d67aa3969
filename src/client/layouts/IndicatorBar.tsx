import { type KeyboardEvent, type PointerEvent, type RefObject, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { readSwipe } from "./swipe.ts";

type Props = {
  /** Of all that can be turned to. */
  titles: readonly string[];
  position: number;
  label: string;
  /** What follows the finger. */
  track: RefObject<HTMLDivElement | null>;
  onTurn: (position: number) => void;
};

/** Less than this is a tap, however much the finger trembles. */
const TAP_PX = 16;
/** More of them are no longer counted at a glance. */
const MOST_DOTS = 12;
/** How much of a drag beyond the first or last part is followed. */
const RESISTANCE = 0.25;

/** Shows which part of a carousel is in front, and turns to others by a swipe, a tap or a key. */
export function IndicatorBar(props: Props) {
  const { titles, position, label, track, onTurn } = props;
  const start = useRef<{ x: number; time: number }>(undefined);

  const follow = (distancePx: number | undefined) => {
    const isOutside = titles[position - Math.sign(distancePx ?? 0)] === undefined;
    const shift = (distancePx ?? 0) * (isOutside ? RESISTANCE : 1);
    track.current?.style.setProperty("--drag", `${shift}px`);
    track.current?.classList.toggle("carousel-dragged", distancePx !== undefined);
  };
  const move = (event: PointerEvent) => {
    if (start.current) follow(event.clientX - start.current.x);
  };
  const end = (event: PointerEvent) => {
    if (!start.current) return;
    const distancePx = event.clientX - start.current.x;
    const durationMs = event.timeStamp - start.current.time;
    start.current = undefined;
    follow(undefined);
    // The browser has taken the finger away, or a mouse was let go where nobody heard of it.
    if (event.type !== "pointerup") return;
    const bar = event.currentTarget;
    const widthPx = bar.clientWidth;
    const isTap = Math.abs(distancePx) < TAP_PX;
    // A tap on a dot turns towards it.
    const from = (bar.querySelector(".carousel-dot-active") ?? bar).getBoundingClientRect();
    const tapped = event.clientX < from.left + from.width / 2 ? -1 : 1;
    onTurn(position + (isTap ? tapped : readSwipe({ distancePx, durationMs, widthPx })));
  };
  const press = ({ key, altKey, metaKey }: KeyboardEvent) => {
    // With these, arrows lead to the browser's pages before and after.
    if (altKey || metaKey) return;
    if (key === "ArrowLeft") onTurn(position - 1);
    if (key === "ArrowRight") onTurn(position + 1);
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
      onKeyDown={press}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = { x: event.clientX, time: event.timeStamp };
      }}
      onPointerMove={move}
      onPointerUp={end}
      // Of a finger that scrolls the page from here, Safari tells this alone.
      onPointerCancel={end}
      onLostPointerCapture={end}
    >
      {titles.length > MOST_DOTS
        ? `${position + 1} / ${titles.length}`
        : titles.map((_, index) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: a dot is its place.
              key={index}
              className={classNames("carousel-dot", index === position && "carousel-dot-active")}
            />
          ))}
    </div>
  );
}
