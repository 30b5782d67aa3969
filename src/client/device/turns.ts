/** So often a tab says that it is at work. Hidden ones can do it no faster. */
const SIGN_OF_LIFE_MS = 1000;
/** Another tab that says nothing for so long may have fallen asleep in its turn. */
const PATIENCE_MS = 5000;

/** Locks are missing on plain http pages, and refused to those that may keep nothing. */
export async function canTakeTurns(): Promise<boolean> {
  try {
    return (await navigator.locks?.query()) !== undefined;
  } catch {
    return false;
  }
}

/** Works while no other tab does the same, however long that takes. */
export async function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  if (!(await canTakeTurns())) return work();
  const tabs = new BroadcastChannel(name);
  const waiting = new AbortController();
  const wait = () => setTimeout(() => waiting.abort(), PATIENCE_MS);
  let patience = wait();
  tabs.addEventListener("message", () => {
    clearTimeout(patience);
    patience = wait();
  });
  const workAloud = async () => {
    const signs = setInterval(() => tabs.postMessage("at work"), SIGN_OF_LIFE_MS);
    return work().finally(() => clearInterval(signs));
  };
  try {
    return await navigator.locks.request(name, { signal: waiting.signal }, workAloud);
  } catch (error) {
    if (error !== waiting.signal.reason) throw error;
    return await workAloud();
  } finally {
    clearTimeout(patience);
    tabs.close();
  }
}
