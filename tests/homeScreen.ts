/**
 * Imitates how the client runs from the home screen of an iPhone or iPad, as far as other browsers can. Pass
 * this function to `page.addInitScript`. It must run before all other scripts, and can't use anything from
 * outside.
 */
export function imitateHomeScreen(): void {
  /** The share of the screen that the keyboard covers, in portrait and in landscape. */
  const KEYBOARD = { upright: 0.4, lying: 0.53 };
  const KEYBOARD_DELAY_MS = 250;
  /** After the user has returned to the app, all requests fail for this time. */
  const WAKING_MS = 1000;

  // The app runs in its own window, not in the browser.
  Object.defineProperty(navigator, "standalone", { value: true });
  const originalMatchMedia = matchMedia.bind(globalThis);
  globalThis.matchMedia = (query) =>
    originalMatchMedia(query.replace("(display-mode: standalone)", "all"));

  // Other pages open on top of the app, which can't read or close them. It also can't open an empty window
  // and set its address later.
  const originalOpen = open.bind(globalThis);
  globalThis.open = (address) => originalOpen(address, "_blank", "noopener");

  // There is no Navigation API, so the app can't distinguish its own history entries from those of frames.
  Reflect.deleteProperty(globalThis, "navigation");

  // Each click by a finger has `detail` 1, even after a double tap. Its `timeStamp` is the current time, not
  // that of the touch.
  const hideTouchDetails = (event: MouseEvent) => {
    const { sourceCapabilities: source } = event as {
      sourceCapabilities?: { [name: string]: unknown };
    };
    if (event.detail === 0 || !source?.firesTouchEvents) return;
    Object.defineProperties(event, {
      detail: { value: 1, configurable: true },
      timeStamp: { value: performance.now(), configurable: true },
    });
  };
  for (const type of ["mousedown", "mouseup", "click"] as const) {
    addEventListener(type, hideTouchDetails, true);
  }

  // The keyboard doesn't make the page smaller. It covers a part of the page, and moves the page up until the
  // focused field is visible.
  const keyboard = { height: 0, push: 0 };
  let field: Element | null = null;
  const shade = document.createElement("div");
  shade.popover = "manual";
  const moveKeyboard = () => {
    const next = document.activeElement?.closest(":read-write") ?? null;
    if (next === field) return;
    field = next;
    const share = innerHeight > innerWidth ? KEYBOARD.upright : KEYBOARD.lying;
    const height = field ? innerHeight * share : 0;
    const { top = 0, bottom = 0 } = field?.getBoundingClientRect() ?? {};
    const toMiddle = (top + bottom - innerHeight + height) / 2;
    const push = Math.min(height, Math.max(0, toMiddle));
    Object.assign(keyboard, { height, push });
    // Shows developers the hidden parts of the page in grey.
    shade.remove();
    shade.style.cssText = `all: initial; position: fixed; inset: 0; pointer-events: none;
      border: solid #8889; border-width: ${push}px 0 ${height - push}px`;
    if (field) document.body.append(shade);
    if (field) shade.showPopover();
    for (const type of ["resize", "scroll"]) visualViewport?.dispatchEvent(new Event(type));
  };
  for (const type of ["focusin", "focusout"]) {
    addEventListener(type, () => setTimeout(moveKeyboard, KEYBOARD_DELAY_MS), true);
  }
  Object.defineProperties(visualViewport, {
    height: { get: () => innerHeight - keyboard.height },
    offsetTop: { get: () => keyboard.push },
  });

  // A hidden app is suspended: its requests fail, and its databases are closed.
  let sleep = new AbortController();
  let wakesAt = 0;
  const databases = new Set<IDBDatabase>();
  const failure = () => new TypeError("Load failed");
  const handleVisibilityChange = () => {
    if (document.hidden) {
      for (const database of databases) database.close();
      return databases.clear();
    }
    wakesAt = performance.now() + WAKING_MS;
    sleep.abort(failure());
    sleep = new AbortController();
  };
  document.addEventListener("visibilitychange", handleVisibilityChange, true);
  const originalFetch = fetch.bind(globalThis);
  globalThis.fetch = async (...args) => {
    if (performance.now() < wakesAt) throw failure();
    const request = new Request(...args);
    return originalFetch(request, { signal: AbortSignal.any([request.signal, sleep.signal]) });
  };
  const openDatabase = IDBFactory.prototype.open;
  IDBFactory.prototype.open = function (...args) {
    const request = openDatabase.apply(this, args);
    request.addEventListener("success", () => databases.add(request.result));
    return request;
  };
}
