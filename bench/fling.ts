import type { CDPSession } from "playwright";

interface Distance {
  readonly xDistance?: number;
  readonly yDistance?: number;
}

/** Scrolls as fast as a user's thumb can. The speed is constant, so the distance is always the same. */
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
