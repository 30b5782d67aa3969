import { HOST_SIGN_IN_QUERY, requiresHostSignIn } from "./hostSignIn.ts";

const TIMEOUT_MS = 5000;

export async function findHostSignInOpener(): Promise<(() => void) | undefined> {
  const address = location.pathname + HOST_SIGN_IN_QUERY;
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  try {
    const answer = await fetch(address, { cache: "no-store", redirect: "manual", signal });
    return (await requiresHostSignIn(answer)) ? () => location.assign(address) : undefined;
  } catch {
    return undefined;
  }
}
