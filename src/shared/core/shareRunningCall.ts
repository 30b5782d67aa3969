/**
 * Returns a function that does the work. While it is running, further calls share its result instead of
 * starting the work again.
 */
export function shareRunningCall<Result>(work: () => Promise<Result>): () => Promise<Result> {
  let running: Promise<Result> | undefined;
  return () => {
    running ??= work().finally(() => {
      running = undefined;
    });
    return running;
  };
}
