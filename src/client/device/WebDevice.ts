import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { isHtmlPage } from "../../shared/core/isHtmlPage.ts";
import { isObject, parseJson } from "../../shared/core/json.ts";
import { isSafeLink } from "../../shared/core/links.ts";
import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/RecordStore.ts";
import { waitAtMost } from "../../shared/core/withTimeout.ts";
import { downloadFile } from "../../shared/ui/downloadFile.ts";
import { getVisibleArea } from "../../shared/ui/floating/visibleArea.ts";
import type {
  BrowserPage,
  Device,
  Mail,
  ManagedSettings,
  Position,
  SharedContent,
} from "./Device.ts";
import { describeBrowser } from "./describeBrowser.ts";
import { createEncryptedSecretStore } from "./encryptedSecrets.ts";
import { findHostSignInOpener as findHostSignIn } from "./findHostSignInOpener.ts";
import type { HistoryState } from "./HistoryState.ts";
import { findOlderTextStorage } from "./olderStorage.ts";
import {
  consumeStoredReturnAddress as consumeReturnAddress,
  openSignInWindow,
} from "./signInWindow.ts";
import { runInTurn as runExclusively } from "./tabLocks.ts";
import { createWebPush } from "./webPush.ts";
import { createAsyncStore, createTextChangeEvents, createTextStorage } from "./webStorage.ts";

/** If the shorter side of the screen is below this, the device is a phone. */
const TABLET_WIDTH_PX = 600;
/**
 * The first page waits no longer than this for the organisation's settings. The time starts when the client's
 * code has loaded.
 */
const MANAGED_SETTINGS_TIMEOUT_MS = 3000;

declare global {
  /**
   * The contents of `managed-settings.json`, which `prelude.ts` has requested. Empty if there is no such
   * file.
   */
  var managedSettings: Promise<string> | undefined;
  /** Fetches the files of the client again. Set by `prelude.ts` if one of them could not be used. */
  var repairFiles: (() => Promise<void>) | undefined;
}

export function createWebDevice(): Device {
  const store = createAsyncStore();
  const texts = createTextStorage(() => localStorage, findOlderTextStorage());
  return {
    isPhone: Math.min(screen.width, screen.height) < TABLET_WIDTH_PX,
    get pageWidth() {
      return getVisibleArea().width;
    },
    app: {
      version: __APP_VERSION__,
      build: __APP_BUILD__,
      supportAddress: import.meta.env.VITE_SUPPORT_ADDRESS ?? "",
      mobileHelpUrl: import.meta.env.VITE_MOBILE_HELP_URL ?? "",
      trustedIssuers: readAddresses(import.meta.env.VITE_TRUSTED_ISSUERS),
      customViewScripts: readAddresses(import.meta.env.VITE_CUSTOM_VIEW_SCRIPTS || "charts.js"),
    },
    fetch: (request) => fetch(request),
    textStorage: texts,
    tabStorage: createTextStorage(() => sessionStorage),
    textStorageChanges: createTextChangeEvents(),
    runExclusively,
    store,
    secrets: globalThis.isSecureContext ? createEncryptedSecretStore(store) : undefined,
    page: createBrowserPage(),
    lifecycle: createLifecycleEvents(),
    errors: createErrorEvents(),
    push: createWebPush(texts),
    biometrics: undefined,
    rootDetector: undefined,
    position: navigator.geolocation && { locate },
    openInMapsApp: createMapsAppOpener(import.meta.env.VITE_MAPS_ADDRESS),
    managedSettings: createManagedSettings(texts),
    openSignInWindow,
    consumeReturnAddress,
    findHostSignInOpener: findHostSignIn,
    openLink: (address) => {
      if (isSafeLink(address)) window.open(address, "_blank", "noopener");
    },
    saveFile: async (file) => downloadFile(file),
    sendFile,
    share: "share" in navigator ? share : undefined,
    copyText: navigator.clipboard && copyText,
    screenshots: undefined,
    pickPhoto,
    describeSystem: async () => describeBrowser(navigator.userAgent, navigator.maxTouchPoints > 0),
  };
}

/** The browser may return a known position that is up to this old. */
const POSITION_AGE_MS = 60_000;
const POSITION_TIMEOUT_MS = 30_000;

function locate(): Promise<Position | undefined> {
  return new Promise((resolve) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      () => resolve(undefined),
      { enableHighAccuracy: true, maximumAge: POSITION_AGE_MS, timeout: POSITION_TIMEOUT_MS },
    );
  });
}

/**
 * Android opens its own maps app. Other systems open the web page at `mapsAddress`, if the build sets that.
 */
function createMapsAppOpener(mapsAddress = ""): Device["openInMapsApp"] {
  const isAndroid = /android/i.test(navigator.userAgent);
  if (!isAndroid && !isSafeLink(mapsAddress)) return undefined;
  return ({ latitude, longitude }) => {
    const query = `q=${latitude},${longitude}`;
    if (isAndroid) location.assign(`geo:0,0?${query}`);
    else window.open(`${mapsAddress}?${query}`, "_blank", "noopener");
  };
}

/** A setting may contain several addresses, separated by spaces. */
function readAddresses(setting = ""): readonly string[] {
  return setting.split(" ").filter(Boolean);
}

function createBrowserPage(): BrowserPage {
  const moved = new EventEmitter<{ moved: [] }>();
  // The length of the history after the client's last change. Pages in frames add their own entries, which
  // remain when the frame is gone.
  let { length } = history;
  addEventListener("popstate", () => {
    length = history.length;
    moved.fireEvent("moved");
  });
  return {
    moved,
    get address() {
      return location.href;
    },
    get hash() {
      return location.hash;
    },
    get state() {
      return isObject(history.state) ? history.state : null;
    },
    push: (state, hash) => {
      history.pushState(state, "", addressWith(hash));
      length = history.length;
    },
    replace: replaceEntry,
    // Skips the history entries that frames have added. Otherwise, the user would have to go back once for
    // each of them.
    back: () => {
      const { navigation } = globalThis as { navigation?: Navigation };
      if (navigation?.canGoBack) navigation.back();
      else history.go(-1 - Math.max(0, history.length - length));
    },
    reload: async () => {
      await globalThis.repairFiles?.();
      location.reload();
    },
  };
}

/**
 * Returns the address of this page with another hash. An empty hash also removes the query, which may contain
 * a link that has already been opened.
 */
function addressWith(hash: string): string {
  // Include the path. Otherwise, the hash would be relative to the `<base>` of the page.
  return location.pathname + (hash && location.search + hash);
}

/**
 * Browsers refuse to change the history if that happens too often. The entry then keeps its previous state.
 */
function replaceEntry(state: HistoryState | null, hash: string): void {
  try {
    history.replaceState(state, "", addressWith(hash));
  } catch (error) {
    log.error("The history could not be written", error);
  }
}

function createLifecycleEvents(): Device["lifecycle"] {
  const life: Device["lifecycle"] = new EventEmitter();
  document.addEventListener("visibilitychange", () => {
    life.fireEvent(document.hidden ? "pause" : "resume");
  });
  // Use `beforeunload`, because a reload loses later changes of the history.
  addEventListener("beforeunload", () => life.fireEvent("unload"));
  addEventListener("online", () => life.fireEvent("online"));
  return life;
}

function createErrorEvents(): Device["errors"] {
  const errors: Device["errors"] = new EventEmitter();
  // For errors in scripts from other origins, browsers provide only the message.
  addEventListener("error", ({ error, message }) => errors.fireEvent("uncaught", error ?? message));
  addEventListener("unhandledrejection", ({ reason }) => errors.fireEvent("uncaught", reason));
  return errors;
}

/**
 * Browsers can't attach a file to a mail, but many can pass it to the system's share dialog. There, the user
 * must enter the address, so the text contains it.
 */
async function sendFile(file: File, { to, subject, text }: Mail): Promise<boolean> {
  return share({ subject, text: [text, to].filter(Boolean).join("\n"), file });
}

async function share({ subject, text, file }: SharedContent): Promise<boolean> {
  const shared = { title: subject, ...(text && { text }), ...(file && { files: [file] }) };
  try {
    if (!navigator.canShare?.(shared)) return false;
    await navigator.share(shared);
    return true;
  } catch (error) {
    // If the user has closed the dialog, sharing was possible. Any other error means that the device refuses
    // it.
    return error instanceof DOMException && error.name === "AbortError";
  }
}

async function copyText(text: Promise<string | undefined>): Promise<boolean> {
  const content = text.then((found) => {
    if (found === undefined) throw new Error("There is nothing to copy");
    return new Blob([found], { type: "text/plain" });
  });
  try {
    // Older versions of Firefox have no `ClipboardItem`, but allow copying for some seconds after the tap.
    const isCopied = globalThis.ClipboardItem
      ? navigator.clipboard.write([new ClipboardItem({ "text/plain": content })])
      : content.then((blob) => blob.text()).then((found) => navigator.clipboard.writeText(found));
    await Promise.all([content, isCopied]);
    return true;
  } catch {
    return false;
  }
}

function pickPhoto(): Promise<File | undefined> {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = "image/*";
  input.hidden = true;
  // Some browsers forget a file input that isn't part of the page before the user has chosen a file.
  document.body.append(input);
  return new Promise<File | undefined>((resolve) => {
    input.addEventListener("change", () => resolve(input.files?.[0]));
    input.addEventListener("cancel", () => resolve(undefined));
    input.click();
  }).finally(() => input.remove());
}

/**
 * An organisation can place a file with settings beside the client's HTML page, where `prelude.ts` requests
 * it.
 */
function createManagedSettings(texts: TextStorage): ManagedSettings {
  const appliedKey = "appliedManagedSettings";
  let fileText = "";
  return {
    async read() {
      try {
        const request = globalThis.managedSettings;
        fileText = (request && (await waitAtMost(MANAGED_SETTINGS_TIMEOUT_MS, request))) ?? "";
        if (fileText === "" || fingerprint(fileText) === texts.getItem(appliedKey)) {
          return undefined;
        }
        const settings = parseJson(fileText);
        // If the file doesn't exist, some hosts send an HTML page instead.
        if (settings === undefined && !isHtmlPage(fileText))
          log.warn("managed-settings.json is no JSON in UTF-8, and counts for nothing");
        const prescribed = isObject(settings) ? settings.loginSettings : undefined;
        return isObject(prescribed) ? prescribed : undefined;
      } catch {
        return undefined;
      }
    },
    async markApplied() {
      texts.setItem(appliedKey, fingerprint(fileText));
    },
  };
}

/**
 * Returns a number that identifies the text. The text itself is not stored, because the settings may contain
 * a password.
 */
function fingerprint(text: string): string {
  let hash = 0;
  for (let index = 0; index < text.length; index++) {
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  }
  return String(hash);
}
