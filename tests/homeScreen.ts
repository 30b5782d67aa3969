/**
 * What an app on the home screen of an iPhone or iPad meets, as far as other browsers can imitate it.
 * This is a page script: it runs before all others, and knows nothing outside of itself.
 */
export function homeScreen(): void {
  /** So much of a screen lies under the keyboard when it stands upright, and when it lies. */
  const KEYBOARD = { upright: 0.4, lying: 0.53 };
  const KEYBOARD_DELAY_MS = 250;
  /** No request gets through for so long after the app was brought back. */
  const WAKING_MS = 1000;

  // The app has a window of its own.
  Object.defineProperty(navigator, "standalone", { value: true });
  const ask = matchMedia.bind(globalThis);
  globalThis.matchMedia = (query) => ask(query.replace("(display-mode: standalone)", "all"));

  // All others open over it. Nobody can read them, close them, or lead on one that was opened empty.
  const openWindow = open.bind(globalThis);
  globalThis.open = (address) => openWindow(address, "_blank", "noopener");

  // Nothing tells whose steps the history has.
  Reflect.deleteProperty(globalThis, "navigation");

  // Each click of a finger is the first one, and was made just now.
  const forget = (event: MouseEvent) => {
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
    addEventListener(type, forget, true);
  }

  // The keyboard makes no page smaller. It covers a part, and pushes the page up until its field is seen.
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
    // Whoever looks at it finds grey what can't be seen there.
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

  // An app that isn't seen sleeps. What it had asked for is lost, and its databases are closed.
  let sleep = new AbortController();
  let wakesAt = 0;
  const databases = new Set<IDBDatabase>();
  const failure = () => new TypeError("Load failed");
  const onTurn = () => {
    if (document.hidden) {
      for (const database of databases) database.close();
      return databases.clear();
    }
    wakesAt = performance.now() + WAKING_MS;
    sleep.abort(failure());
    sleep = new AbortController();
  };
  document.addEventListener("visibilitychange", onTurn, true);
  const send = fetch.bind(globalThis);
  globalThis.fetch = async (...given) => {
    if (performance.now() < wakesAt) throw failure();
    const request = new Request(...given);
    return send(request, { signal: AbortSignal.any([request.signal, sleep.signal]) });
  };
  const openDatabase = IDBFactory.prototype.open;
  IDBFactory.prototype.open = function (...given) {
    const request = openDatabase.apply(this, given);
    request.addEventListener("success", () => databases.add(request.result));
    return request;
  };
}
