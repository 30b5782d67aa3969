import { parseJson, toObject } from "../../shared/core/json.ts";
import { readText } from "../../shared/core/readers.ts";
import { uuid } from "../../shared/core/uuid.ts";
import type { SignInWindow } from "./Device.ts";

const WINDOW_CHECK_MS = 200;
/** So many checks in a row must find the window closed: its last word may still be on the way. */
const WINDOW_CHECKS = 5;
const LEAVING_TIMEOUT_MS = 15_000;
/** Who isn't back by then has closed the client at the service. */
const LONGEST_VISIT_MS = 86_400_000;
/**
 * Where `signed-in.html` finds the name of its window. On the channel of this name, it says at which
 * address the user came back. Where the client's own page had left, the device keeps under it how to
 * lead back there, and then that address.
 */
const SIGN_IN_NAME = "orvane-signed-in";

/**
 * An installed client has no window beside its own that it could talk to: an iPhone opens none, and an
 * Android phone may put the client to sleep behind it. So its own page goes to the service.
 */
export function openSignInWindow(text: string): SignInWindow | undefined {
  const isInstalled = matchMedia("(display-mode: standalone)").matches;
  return isInstalled ? leaveForSignIn() : openBeside(text);
}

function openBeside(text: string): SignInWindow | undefined {
  const opened = window.open("about:blank", "_blank", "popup,width=480,height=720");
  if (!opened) return undefined;
  opened.document.body.textContent = text;
  // The service's page has no business with the client's.
  opened.opener = null;
  const channel = nameWindow(opened);
  const { left, leave } = expectLeaving();
  return {
    left,
    close: () => opened.close(),
    visit: async (address, signal) => {
      opened.location.href = address;
      void watch(opened, signal).then(leave);
      return returnBy(channel, signal);
    },
  };
}

/** What settles once its other part is called. */
function expectLeaving() {
  let leave = () => {};
  const left = new Promise<void>((resolve) => {
    leave = resolve;
  });
  return { left, leave };
}

function leaveForSignIn(): SignInWindow {
  const { left, leave } = expectLeaving();
  return {
    takesPage: true,
    left,
    close: () => {},
    visit: (address, signal) =>
      new Promise((resolve) => {
        signal.addEventListener("abort", () => resolve(undefined), { once: true });
        // Browsers may keep the page for the way back, on which nobody need have signed in.
        const comeBack = ({ persisted }: PageTransitionEvent) => {
          if (!persisted) return;
          const returned = takeReturn();
          if (returned === undefined) leave();
          else resolve(returned);
        };
        addEventListener("pageshow", comeBack, { signal });
        localStorage.setItem(ownName() ?? nameWindow(window), JSON.stringify(notePlace()));
        location.replace(address);
        // Where the service can't be reached, some browsers just stay.
        setTimeout(leave, LEAVING_TIMEOUT_MS);
      }),
  };
}

/**
 * What leads back to the entry of the history on show. A copy of it, which the service's page replaces,
 * is the last one of all, so that their number tells where this one stands.
 */
function notePlace(): object {
  const { state } = history;
  history.pushState(state, "");
  return {
    time: Date.now(),
    position: history.length - 1,
    address: location.href,
    state: { ...state, page: 0 },
  };
}

export function takeReturn(): string | undefined {
  try {
    forgetAbandoned();
    const name = ownName();
    if (!name) return undefined;
    const { returned } = toObject(parseJson(localStorage.getItem(name) ?? ""));
    // Nobody is to be led in by an address that comes later.
    localStorage.removeItem(name);
    return readText(returned);
  } catch {
    return undefined;
  }
}

/** What leads back into a client may hold what its user had begun to write. */
function forgetAbandoned(): void {
  for (const [name, note] of Object.entries(localStorage)) {
    if (!name.startsWith(`${SIGN_IN_NAME} `)) continue;
    const { time } = toObject(parseJson(note));
    if (!(Date.now() - Number(time) < LONGEST_VISIT_MS)) localStorage.removeItem(name);
  }
}

/**
 * It never changes. What a window keeps for its session, a page that comes back by the history may find
 * as it left it, whatever other pages of the window have written since.
 */
function ownName(): string | null {
  return sessionStorage.getItem(SIGN_IN_NAME);
}

/**
 * Other tabs may wait for windows of their own, and a one-time password is good for one of them. What
 * a window keeps for its session is still there when it comes back from the service.
 */
function nameWindow(named: Window): string {
  const name = `${SIGN_IN_NAME} ${uuid()}`;
  try {
    named.sessionStorage.setItem(SIGN_IN_NAME, name);
    return name;
  } catch {
    return SIGN_IN_NAME;
  }
}

/** Settles when the window seems closed. One that a service has cut off does too, but has the focus. */
function watch(opened: Window, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    let checksClosed = 0;
    const timer = setInterval(() => {
      checksClosed = opened.closed && document.hasFocus() ? checksClosed + 1 : 0;
      if (checksClosed < WINDOW_CHECKS && !signal.aborted) return;
      clearInterval(timer);
      resolve();
    }, WINDOW_CHECK_MS);
  });
}

function returnBy(channelName: string, signal: AbortSignal): Promise<string | undefined> {
  return new Promise((resolve) => {
    const channel = new BroadcastChannel(channelName);
    const end = (address?: string) => {
      channel.close();
      resolve(address);
    };
    channel.addEventListener("message", ({ data }) => end(String(data)));
    signal.addEventListener("abort", () => end(), { once: true });
  });
}
