// The identity service sends the user here. The client waits for the address, and checks it.
let channel = "orvane-signed-in";
let left = null;
try {
  channel = sessionStorage.getItem(channel) ?? channel;
  left = JSON.parse(sessionStorage.getItem("orvane-left"));
} catch {
  // A browser that keeps nothing for this page has kept no name of its own for the window.
}
if (left) {
  // The client's own page had left for the service. It starts anew where it was.
  sessionStorage.setItem("orvane-returned", location.href);
  history.replaceState(left.state, "", left.address);
  location.reload();
} else {
  new BroadcastChannel(channel).postMessage(location.href);
  // What it says signs somebody in, so it must not stay in the history.
  history.replaceState(null, "", location.pathname);
  window.close();
  // An app on the home screen that the system has ended meanwhile knows of no sign-in, and begins anew.
  if (navigator.standalone) location.replace("./");
}
