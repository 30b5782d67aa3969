import { createStore, del, get, set } from "idb-keyval";
import { Events } from "../core/Events.ts";
import type { AsyncStore, Device, ManagedSettings, Page, SignInWindow } from "./Device.ts";
import { sealedSecrets } from "./sealedSecrets.ts";

/** A screen whose shorter side is below this is a phone's. */
const TABLET_WIDTH_PX = 600;
const WINDOW_CHECK_MS = 200;

/** The browser as the device. */
export function webDevice(): Device {
  const store = asyncStore();
  return {
    isPhone: Math.min(screen.width, screen.height) < TABLET_WIDTH_PX,
    app: { version: __APP_VERSION__, build: __APP_BUILD__ },
    fetch: (request) => fetch(request),
    texts: localStorage,
    store,
    secrets: globalThis.isSecureContext ? sealedSecrets(store) : undefined,
    page: browserPage(),
    life: browserLife(),
    biometrics: undefined,
    rootDetector: undefined,
    managedSettings: managedSettings(),
    openSignInWindow,
    openLink: (address) => void window.open(address, "_blank", "noopener,noreferrer"),
  };
}

function asyncStore(): AsyncStore {
  let store = createStore("orvane", "values");
  // A system may close the database of an app in the background: open it anew, once.
  const retrying = async <Value>(work: () => Promise<Value>): Promise<Value> => {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof DOMException && error.name === "InvalidStateError")) throw error;
      store = createStore("orvane", "values");
      return work();
    }
  };
  return {
    getItem: (key) => retrying(() => get(key, store)),
    setItem: (key, value) => retrying(() => set(key, value, store)),
    removeItem: (key) => retrying(() => del(key, store)),
  };
}

function browserPage(): Page {
  const moved = new Events<{ moved: [] }>();
  addEventListener("popstate", () => moved.fireEvent("moved"));
  return {
    moved,
    get address() {
      return location.href;
    },
    get hash() {
      return location.hash;
    },
    get state() {
      return history.state;
    },
    push: (state, hash) => history.pushState(state, "", hash || location.pathname),
    replace: (state, hash) => history.replaceState(state, "", hash || location.pathname),
    back: () => history.back(),
    reload: () => location.reload(),
  };
}

function browserLife(): Device["life"] {
  const life: Device["life"] = new Events();
  document.addEventListener("visibilitychange", () => {
    life.fireEvent(document.hidden ? "pause" : "resume");
  });
  return life;
}

/** An organisation may put a file with settings beside the page. */
function managedSettings(): ManagedSettings {
  const appliedKey = "appliedManagedSettings";
  let found = "";
  return {
    async read() {
      try {
        const response = await fetch("managed-settings.json", { cache: "no-store" });
        found = response.ok ? await response.text() : "";
        if (found === "" || found === localStorage.getItem(appliedKey)) return undefined;
        return JSON.parse(found).loginSettings;
      } catch {
        return undefined;
      }
    },
    async applied() {
      localStorage.setItem(appliedKey, found);
    },
  };
}

function openSignInWindow(): SignInWindow {
  const opened = window.open("about:blank", "_blank", "popup,width=480,height=720");
  return {
    close: () => opened?.close(),
    visit: (address, returnTo) =>
      new Promise((resolve) => {
        if (!opened) return resolve(undefined);
        opened.location.href = address;
        const timer = setInterval(() => {
          const reached = opened.closed ? undefined : addressOf(opened);
          if (!opened.closed && !reached?.startsWith(returnTo)) return;
          clearInterval(timer);
          resolve(reached);
        }, WINDOW_CHECK_MS);
      }),
  };
}

/** A window can be looked into only while it shows a page of the client's own origin. */
function addressOf(opened: Window): string | undefined {
  try {
    return opened.location.href;
  } catch {
    return undefined;
  }
}
