const PATIENCE_MS = 15_000;

/** A line that has stalled says nothing: after a while, what was to come by it counts as lost. */
export function inTime<Value>(coming: Promise<Value>): Promise<Value> {
  const lost = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error("The line has stalled")), PATIENCE_MS);
  });
  return Promise.race([coming, lost]);
}
