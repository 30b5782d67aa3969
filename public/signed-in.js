// The identity service sends the user here. The client waits for the address, and checks it.
const { href, pathname } = location;
/** Browsers keep no more steps, and then their number tells nothing. */
const MOST_STEPS = 50;
const PATIENCE_MS = 2000;
let name = "orvane-signed-in";
let left = null;
try {
  name = sessionStorage.getItem(name) ?? name;
  left = JSON.parse(localStorage.getItem(name));
} catch {
  // A browser that keeps nothing for this page has kept no name of its own for the window.
}
// What it says signs somebody in, so it must not stay in the history.
history.replaceState(null, "", pathname);
if (left?.address) comeBack();
else {
  new BroadcastChannel(name).postMessage(href);
  window.close();
  // An installed client that the system has ended meanwhile knows of no sign-in, and begins anew.
  if (matchMedia("(display-mode: standalone)").matches) location.replace("./");
}

/** The client's own page had left for the service. It goes on where it was, past the service's pages. */
function comeBack() {
  // There is no window to close.
  document.documentElement.hidden = true;
  localStorage.setItem(name, JSON.stringify({ returned: href }));
  if (history.length >= MOST_STEPS) return startHere();
  history.go(left.position - history.length);
  // A service can add steps that don't count, or take some away.
  setTimeout(startHere, PATIENCE_MS);
}

function startHere() {
  history.replaceState(left.state, "", left.address);
  location.reload();
}
