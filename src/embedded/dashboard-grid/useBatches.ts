import { useEffect, useState } from "react";

/** Few enough to be drawn between two frames, and more than most dashboards have. */
const BATCH = 40;

/** How many of so many things are drawn by now: some more with each frame, so that taps get through. */
export function useBatches(count: number): number {
  const [drawn, setDrawn] = useState(BATCH);
  useEffect(() => {
    if (drawn >= count) return;
    const frame = requestAnimationFrame(() => setDrawn(drawn + BATCH));
    return () => cancelAnimationFrame(frame);
  }, [drawn, count]);
  return drawn;
}
