/**
 * While a tab does its exclusive work, it reports this often to the waiting tabs. Hidden tabs can't do this
 * more often.
 */
const HEARTBEAT_INTERVAL_MS = 1000;
/**
 * If the tab that does the work reports nothing for this time, the device may have suspended it. The next tab
 * then starts without waiting for it.
 */
const HEARTBEAT_TIMEOUT_MS = 5000;

/** Locks are not available on plain HTTP pages, nor if the browser doesn't let the page store anything. */
export async function canUseLocks(): Promise<boolean> {
  try {
    return (await navigator.locks?.query()) !== undefined;
  } catch {
    return false;
  }
}

/** Waits until no other tab does work with the same name, however long that takes. Then does this work. */
export async function runInTurn<Result>(
  name: string,
  work: () => Promise<Result>,
): Promise<Result> {
  if (!(await canUseLocks())) return work();
  const tabs = new BroadcastChannel(name);
  const waiting = new AbortController();
  const startTimer = () => setTimeout(() => waiting.abort(), HEARTBEAT_TIMEOUT_MS);
  let timer = startTimer();
  tabs.addEventListener("message", () => {
    clearTimeout(timer);
    timer = startTimer();
  });
  const workWithHeartbeat = async () => {
    const heartbeat = setInterval(() => tabs.postMessage("at work"), HEARTBEAT_INTERVAL_MS);
    return work().finally(() => clearInterval(heartbeat));
  };
  try {
    return await navigator.locks.request(name, { signal: waiting.signal }, workWithHeartbeat);
  } catch (error) {
    if (error !== waiting.signal.reason) throw error;
    return await workWithHeartbeat();
  } finally {
    clearTimeout(timer);
    tabs.close();
  }
}
