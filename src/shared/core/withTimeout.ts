const TIMEOUT_MS = 15_000;

/** Rejects after a timeout, because browsers report no error if a connection has stalled. */
export function withTimeout<Value>(coming: Promise<Value>): Promise<Value> {
  const lost = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error("The line has stalled")), TIMEOUT_MS);
  });
  return Promise.race([coming, lost]);
}

/** Resolves to undefined after the timeout. The work itself continues. */
export async function waitAtMost<Value>(
  patienceMs: number,
  coming: Promise<Value>,
): Promise<Value | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), patienceMs);
  });
  try {
    return await Promise.race([coming, late]);
  } finally {
    clearTimeout(timer);
  }
}

/** Resolves to undefined when one of the signals aborts. The work itself continues. */
export async function untilAborted<Value>(
  signals: readonly (AbortSignal | undefined)[],
  coming: Promise<Value>,
): Promise<Value | undefined> {
  const settled = new AbortController();
  const ended = new Promise<undefined>((resolve) => {
    const end = () => resolve(undefined);
    if (signals.some((signal) => signal?.aborted)) end();
    for (const each of signals) each?.addEventListener("abort", end, { signal: settled.signal });
  });
  try {
    return await Promise.race([coming, ended]);
  } finally {
    settled.abort();
  }
}
