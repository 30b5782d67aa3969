import { parseJson, toObject } from "../../shared/core/json.ts";
import { readText } from "../../shared/core/readers.ts";
import { uuid } from "../../shared/core/uuid.ts";
import type { SignInWindow } from "./Device.ts";

const WINDOW_CHECK_MS = 200;
/**
 * The window counts as closed when this many checks in a row have found it closed. Until then, its last
 * message may still arrive.
 */
const WINDOW_CHECKS = 5;
const LEAVING_TIMEOUT_MS = 15_000;
/**
 * If a sign-in takes longer than this, the user must have closed the client. What was stored for the sign-in
 * is then deleted.
 */
const MAX_SIGN_IN_MS = 86_400_000;
/**
 * The key in `sessionStorage` under which each window has a name of its own. With that name, `signed-in.html`
 * sends its address to the client: through a broadcast channel or, if the identity service has replaced the
 * client's page, through `localStorage`.
 */
const SIGN_IN_NAME = "orvane-signed-in";

/**
 * An installed client can't communicate with a second window: iPhones don't open one, and Android may suspend
 * the client behind it. Therefore, the service replaces the client's own page there.
 */
export function openSignInWindow(loadingText: string): SignInWindow | undefined {
  const isInstalled = matchMedia("(display-mode: standalone)").matches;
  return isInstalled ? replacePageForSignIn() : openPopup(loadingText);
}

function openPopup(text: string): SignInWindow | undefined {
  const opened = window.open("about:blank", "_blank", "popup,width=480,height=720");
  if (!opened) return undefined;
  opened.document.body.textContent = text;
  // The service's page must not get access to the client's.
  opened.opener = null;
  const channel = assignWindowName(opened);
  const { left: userLeft, leave } = createLeavePromise();
  return {
    userLeft,
    close: () => opened.close(),
    visit: async (address, signal) => {
      opened.location.href = address;
      void waitUntilClosed(opened, signal).then(leave);
      return waitForReturn(channel, signal);
    },
  };
}

/** Returns a promise that settles when the user leaves, and the function that settles it. */
function createLeavePromise() {
  let leave = () => {};
  const left = new Promise<void>((resolve) => {
    leave = resolve;
  });
  return { left, leave };
}

function replacePageForSignIn(): SignInWindow {
  const { left: userLeft, leave } = createLeavePromise();
  return {
    replacesPage: true,
    userLeft,
    close: () => {},
    visit: (address, signal) =>
      new Promise((resolve) => {
        signal.addEventListener("abort", () => resolve(undefined), { once: true });
        // If the user goes back without signing in, browsers may show this page again without reloading it.
        const comeBack = ({ persisted }: PageTransitionEvent) => {
          if (!persisted) return;
          const returned = consumeStoredReturnAddress();
          if (returned === undefined) leave();
          else resolve(returned);
        };
        addEventListener("pageshow", comeBack, { signal });
        localStorage.setItem(
          readWindowName() ?? assignWindowName(window),
          JSON.stringify(addReturnEntry()),
        );
        location.replace(address);
        // If the service can't be reached, some browsers stay on this page.
        setTimeout(leave, LEAVING_TIMEOUT_MS);
      }),
  };
}

/**
 * Adds a copy of the current history entry, which the service's page will replace. Returns what is needed to
 * go back to the original entry. The copy is always the last entry, so the length of the history shows its
 * position.
 */
function addReturnEntry(): object {
  const { state } = history;
  history.pushState(state, "");
  return {
    time: Date.now(),
    position: history.length - 1,
    address: location.href,
    state: { ...state, page: 0 },
  };
}

export function consumeStoredReturnAddress(): string | undefined {
  try {
    deleteAbandonedSignIns();
    const name = readWindowName();
    if (!name) return undefined;
    const { returned } = toObject(parseJson(localStorage.getItem(name) ?? ""));
    // `signed-in.html` only stores its address if this entry exists. So nothing happens if the user finishes
    // an old sign-in later.
    localStorage.removeItem(name);
    return readText(returned);
  } catch {
    return undefined;
  }
}

/**
 * Deletes what is stored for sign-ins that were never finished. This may include texts that the user was
 * writing.
 */
function deleteAbandonedSignIns(): void {
  for (const [name, note] of Object.entries(localStorage)) {
    if (!name.startsWith(`${SIGN_IN_NAME} `)) continue;
    const { time } = toObject(parseJson(note));
    if (!(Date.now() - Number(time) < MAX_SIGN_IN_MS)) localStorage.removeItem(name);
  }
}

/**
 * Returns the name from `assignWindowName`. A window keeps its name, because a page that the browser restores
 * from its history may still see the old `sessionStorage`.
 */
function readWindowName(): string | null {
  return sessionStorage.getItem(SIGN_IN_NAME);
}

/**
 * Gives a window a name of its own. Several tabs may be waiting for a sign-in, and a one-time password is
 * only valid in one of them. `sessionStorage` still contains the name when the window returns from the
 * service.
 */
function assignWindowName(target: Window): string {
  const name = `${SIGN_IN_NAME} ${uuid()}`;
  try {
    target.sessionStorage.setItem(SIGN_IN_NAME, name);
    return name;
  } catch {
    return SIGN_IN_NAME;
  }
}

/**
 * Settles when the window seems to be closed. If a service hides its window from the client, that window
 * seems closed, too. Therefore, this page must also have the focus.
 */
function waitUntilClosed(opened: Window, signal: AbortSignal): Promise<void> {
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

function waitForReturn(channelName: string, signal: AbortSignal): Promise<string | undefined> {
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
