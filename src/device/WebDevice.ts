import { createStore, del, get, promisifyRequest, set } from "idb-keyval";
import { Events } from "../core/Events.ts";
import { isSafeLink } from "../core/links.ts";
import type { AsyncStore, Device, Letter, ManagedSettings, Page, SignInWindow } from "./Device.ts";
import { sealedSecrets } from "./sealedSecrets.ts";

/** A screen whose shorter side is below this is a phone's. */
const TABLET_WIDTH_PX = 600;
const WINDOW_CHECK_MS = 200;
const RELEASE_MS = 10_000;

/** The browser as the device. */
export function webDevice(): Device {
  const store = asyncStore();
  return {
    isPhone: Math.min(screen.width, screen.height) < TABLET_WIDTH_PX,
    app: {
      version: __APP_VERSION__,
      build: __APP_BUILD__,
      supportAddress: import.meta.env.VITE_SUPPORT_ADDRESS ?? "",
    },
    fetch: (request) => fetch(request),
    texts: localStorage,
    store,
    secrets: globalThis.isSecureContext ? sealedSecrets(store) : undefined,
    page: browserPage(),
    life: browserLife(),
    errors: browserErrors(),
    biometrics: undefined,
    rootDetector: undefined,
    managedSettings: managedSettings(),
    openSignInWindow,
    openLink: (address) => {
      if (isSafeLink(address)) window.open(address, "_blank", "noopener");
    },
    saveFile,
    sendFile,
    describeSystem: async () => {
      const { describeBrowser } = await import("./describeBrowser.ts");
      return describeBrowser(navigator.userAgent, navigator.maxTouchPoints > 0);
    },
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
    keys: (prefix) =>
      retrying(() =>
        store("readonly", async (values) => {
          const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
          return (await promisifyRequest(values.getAllKeys(range))).map(String);
        }),
      ),
    change: (changes) =>
      retrying(() =>
        store("readwrite", (values) => {
          try {
            for (const [key, value] of changes) {
              if (value === undefined) values.delete(key);
              else values.put(value, key);
            }
          } catch (error) {
            // A value that can't be kept.
            values.transaction.abort();
            throw error;
          }
          // Without this, a page that closes takes back what it has just written.
          values.transaction.commit();
          return promisifyRequest(values.transaction);
        }),
      ),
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
    back: goBack,
    reload: () => location.reload(),
  };
}

/**
 * To the client's entry before. Inline pages add steps of their own to the history, which stay there
 * after they are gone and would each take a tap.
 */
function goBack(): void {
  const { navigation } = globalThis as { navigation?: Navigation };
  if (navigation?.canGoBack) navigation.back();
  else history.back();
}

function browserLife(): Device["life"] {
  const life: Device["life"] = new Events();
  document.addEventListener("visibilitychange", () => {
    life.fireEvent(document.hidden ? "pause" : "resume");
  });
  return life;
}

function browserErrors(): Device["errors"] {
  const errors: Device["errors"] = new Events();
  // Of an error in a script from elsewhere, the browser tells the message only.
  addEventListener("error", ({ error, message }) => errors.fireEvent("uncaught", error ?? message));
  addEventListener("unhandledrejection", ({ reason }) => errors.fireEvent("uncaught", reason));
  return errors;
}

async function saveFile(file: File): Promise<void> {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  // The download begins after the click has been dealt with.
  setTimeout(() => URL.revokeObjectURL(link.href), RELEASE_MS);
}

/** A browser can't attach a file to a mail, but many hand one to the system's share sheet. */
async function sendFile(file: File, { subject, text }: Letter): Promise<boolean> {
  const shared = { files: [file], title: subject, text };
  try {
    if (!navigator.canShare?.(shared)) return false;
    await navigator.share(shared);
    return true;
  } catch (error) {
    // The user has closed the sheet. Anything else means that this kind of file is not let through.
    return error instanceof DOMException && error.name === "AbortError";
  }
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
        if (found === "" || fingerprint(found) === localStorage.getItem(appliedKey)) {
          return undefined;
        }
        return JSON.parse(found).loginSettings;
      } catch {
        return undefined;
      }
    },
    async applied() {
      localStorage.setItem(appliedKey, fingerprint(found));
    },
  };
}

/** Tells texts apart without keeping them: settings may hold a password. */
function fingerprint(text: string): string {
  let mixed = 0;
  for (let index = 0; index < text.length; index++) {
    mixed = (Math.imul(mixed, 31) + text.charCodeAt(index)) | 0;
  }
  return String(mixed);
}

function openSignInWindow(): SignInWindow {
  const opened = window.open("about:blank", "_blank", "popup,width=480,height=720");
  // The service's page has no business with the client's.
  if (opened) opened.opener = null;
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
