/*
 * The script of `signed-in.html`, to which the identity service sends the user. It passes the address on to
 * the client, which checks it.
 */

/**
 * Browsers store no more history entries than this. At this length, `history.length` no longer shows how many
 * entries the identity service has added.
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

/** Goes from the page of the identity service back to the client's entry in the browser's history. */
function goBack({ position, address, state }: NonNullable<typeof backAction>): void {
  // Scripts can't close this page, so hide it until the browser has gone back to the client.
  document.documentElement.hidden = true;
  localStorage.setItem(signInName, JSON.stringify({ time: Date.now(), returned: href }));
  const startHere = () => {
    history.replaceState(state, "", address);
    location.reload();
  };
  const isFull = history.length >= MAX_HISTORY_LENGTH;
  if (!isFull) history.go(position - history.length);
  // If `history.go` had no effect, because the service has changed the number of history entries, the client
  // replaces this page.
  setTimeout(startHere, isFull ? 0 : WAY_BACK_TIMEOUT_MS);
}
