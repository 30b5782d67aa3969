import type { CDPSession } from "playwright";

interface Distance {
  readonly xDistance?: number;
  readonly yDistance?: number;
}

/** Scrolls as fast as a thumb does it, at a steady speed: so it always gets equally far. */
export async function fling(session: CDPSession, distances: readonly Distance[]): Promise<void> {
  for (const distance of distances) {
    await session.send("Input.synthesizeScrollGesture", {
      x: 250,
      y: 500,
      speed: 5000,
      gestureSourceType: "mouse",
      preventFling: true,
      ...distance,
    });
  }
}
