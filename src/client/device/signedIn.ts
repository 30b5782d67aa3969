/*
 * The script of `signed-in.html`, to which the identity service sends the user. It passes the address on to
 * the client, which checks it.
 */

/**
 * Browsers store no more history entries than this. Once there are so many, their number no longer shows a
 * position.
 */
const MAX_HISTORY_LENGTH = 50;
const WAY_BACK_TIMEOUT_MS = 2000;

const { href } = location;
let signInName = "orvane-signed-in";
/** How to go back to the client, if the service has replaced its page. */
let backAction: { position: number; address: string; state: unknown } | null = null;
try {
  signInName = sessionStorage.getItem(signInName) ?? signInName;
  backAction = JSON.parse(localStorage.getItem(signInName) ?? "null");
} catch {
  // If the browser doesn't let this page store anything, the window has no name of its own.
}
// The address contains what signs the user in, so it must not stay in the history.
history.replaceState(null, "", location.pathname);
if (backAction?.address) goBack(backAction);
else {
  new BroadcastChannel(signInName).postMessage(href);
  window.close();
  // If the system has closed an installed client during the sign-in, nothing receives this message. Start the
  // client again.
  if (matchMedia("(display-mode: standalone)").matches) location.replace("./");
}

/** Returns to the client's history entry, past those of the service. */
function goBack({ position, address, state }: NonNullable<typeof backAction>): void {
  // The page can't be closed here, so hide it until the client is back.
  document.documentElement.hidden = true;
  localStorage.setItem(signInName, JSON.stringify({ time: Date.now(), returned: href }));
  const startHere = () => {
    history.replaceState(state, "", address);
    location.reload();
  };
  const isFull = history.length >= MAX_HISTORY_LENGTH;
  if (!isFull) history.go(position - history.length);
  // A service can change the number of history entries. If `history.go` had no effect, the client starts
  // here.
  setTimeout(startHere, isFull ? 0 : WAY_BACK_TIMEOUT_MS);
}
