/** Another tab may have fallen asleep in its turn. */
const PATIENCE_MS = 5000;

/** Locks are missing on plain http pages, and refused to those that may keep nothing. */
export async function canTakeTurns(): Promise<boolean> {
  try {
    return (await navigator.locks?.query()) !== undefined;
  } catch {
    return false;
  }
}

/** Works while no other tab does the same. */
export async function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  if (!(await canTakeTurns())) return work();
  const signal = AbortSignal.timeout(PATIENCE_MS);
  try {
    return await navigator.locks.request(name, { signal }, work);
  } catch (error) {
    if (error !== signal.reason) throw error;
    return work();
  }
}
