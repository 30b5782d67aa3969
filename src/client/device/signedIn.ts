/*
 * The script of `signed-in.html`, where the identity service sends the user. The client waits for the
 * address, and checks it.
 */

/** Browsers keep no more steps, and then their number tells nothing. */
const MOST_STEPS = 50;
const WAY_BACK_TIMEOUT_MS = 2000;

const { href } = location;
let signInName = "orvane-signed-in";
/** How to go back, where the client's own page had left for the service. */
let wayBack: { position: number; address: string; state: unknown } | null = null;
try {
  signInName = sessionStorage.getItem(signInName) ?? signInName;
  wayBack = JSON.parse(localStorage.getItem(signInName) ?? "null");
} catch {
  // A browser that keeps nothing for this page has kept no name of its own for the window.
}
// What the address says signs somebody in, so it must not stay in the history.
history.replaceState(null, "", location.pathname);
if (wayBack?.address) goBack(wayBack);
else {
  new BroadcastChannel(signInName).postMessage(href);
  window.close();
  // An installed client that the system has ended meanwhile knows of no sign-in, and begins anew.
  if (matchMedia("(display-mode: standalone)").matches) location.replace("./");
}

/** The client goes on where it was, past the service's pages. */
function goBack({ position, address, state }: NonNullable<typeof wayBack>): void {
  // There is no window to close.
  document.documentElement.hidden = true;
  localStorage.setItem(signInName, JSON.stringify({ time: Date.now(), returned: href }));
  const startHere = () => {
    history.replaceState(state, "", address);
    location.reload();
  };
  const isFull = history.length >= MOST_STEPS;
  if (!isFull) history.go(position - history.length);
  // A service can add steps that don't count, or take some away.
  setTimeout(startHere, isFull ? 0 : WAY_BACK_TIMEOUT_MS);
}
