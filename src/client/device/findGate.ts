import { isGate, VISIT } from "./gate.ts";

const TIMEOUT_MS = 5000;

export async function findGate(): Promise<(() => void) | undefined> {
  const address = location.pathname + VISIT;
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const answer = await fetch(address, { cache: "no-store", redirect: "manual", signal });
    return (await isGate(answer)) ? () => location.assign(address) : undefined;
  } catch {
    return undefined;
  }
}
