// The identity service sends the user here. The client waits for the address, and checks it.
let channel = "orvane-signed-in";
try {
  channel = sessionStorage.getItem(channel) ?? channel;
} catch {
  // A browser that keeps nothing for this page has kept no name of its own for the window.
}
new BroadcastChannel(channel).postMessage(location.href);
// What it says signs somebody in, so it must not stay in the history.
history.replaceState(null, "", location.pathname);
window.close();
