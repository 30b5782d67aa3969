const TIMEOUT_MS = 15_000;

/** Rejects after a timeout, because browsers report no error if a connection has stalled. */
export function withTimeout<Value>(promise: Promise<Value>): Promise<Value> {
  const timeout = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error("The line has stalled")), TIMEOUT_MS);
  });
  return Promise.race([promise, timeout]);
}

/** Resolves to undefined after the timeout. The work itself continues. */
export async function waitAtMost<Value>(
  timeoutMs: number,
  promise: Promise<Value>,
): Promise<Value | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), timeoutMs);
  });
  try {
    return await Promise.race([promise, timeout]);
  } finally {
    clearTimeout(timer);
  }
}

/** Resolves to undefined when one of the signals aborts. The work itself continues. */
export async function untilAborted<Value>(
  signals: readonly (AbortSignal | undefined)[],
  promise: Promise<Value>,
): Promise<Value | undefined> {
  const listenersEnd = new AbortController();
  const aborted = new Promise<undefined>((resolve) => {
    const resolveUndefined = () => resolve(undefined);
    if (signals.some((signal) => signal?.aborted)) resolveUndefined();
    for (const each of signals)
      each?.addEventListener("abort", resolveUndefined, { signal: listenersEnd.signal });
  });
  try {
    return await Promise.race([promise, aborted]);
  } finally {
    listenersEnd.abort();
  }
}
