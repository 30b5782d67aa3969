import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/Shelf.ts";
import { uuid } from "../../shared/core/uuid.ts";
import type { Notice, PushService } from "./Device.ts";
import { describeBrowser } from "./describeBrowser.ts";
import { keepText } from "./keepText.ts";
import { listenForAll } from "./listenForAll.ts";
import { isClientSeen, tellWhenSeen } from "./seen.ts";

const TOKEN_KEY = "registrationId";

/** A browser gets its messages from the page, and only shows them. */
export function webPush(texts: TextStorage): PushService {
  const token = keepToken(texts);
  const { os, browserName } = describeBrowser(navigator.userAgent, navigator.maxTouchPoints > 0);
  const shown = new Set<Notification>();
  /** Whose alerts this page is told of: other tabs may belong to other people, or to other data sets. */
  let line = "";
  const tagOf = (hash: string) => `${line} ${hash}`;
  // The service worker asks all tabs whose a tapped notification is, and sends one of them there.
  navigator.serviceWorker?.addEventListener("message", ({ data, ports }) => {
    if (typeof data?.hash !== "string") return;
    // Earlier workers neither tell whose it is nor ask first.
    const isOwn = (data.tag ?? tagOf(data.hash)) === tagOf(data.hash);
    ports[0]?.postMessage(isOwn);
    if (isOwn && !data.isQuestion) location.hash = data.hash;
  });
  return {
    owner: { platform: os, model: browserName, serial: "", uuid: token, isVirtual: false },
    register: async () => token,
    listen: async (listening, signal) => {
      line = listening.name;
      const ended = new AbortController();
      tellWhenSeen(line, ended.signal).catch((error) =>
        log.warn("Other tabs don't know of this one", error),
      );
      await listenForAll(listening, signal).finally(() => ended.abort());
    },
    askPermission: () => {
      // An app that isn't seen sleeps there, and would show none.
      if (os === "iOS") return;
      // Missing on plain http pages.
      if (!globalThis.Notification || Notification.permission !== "default") return;
      if (navigator.userActivation.isActive) void Notification.requestPermission();
    },
    notify: async (notice) => {
      if (globalThis.Notification?.permission !== "granted") return;
      try {
        if (await isClientSeen(line)) return;
        const worker = await findWorker();
        const options = optionsOf(notice, tagOf(notice.hash));
        if (worker) await worker.showNotification(notice.title, options);
        else shown.add(showNotification(notice, options));
      } catch (error) {
        log.warn("The browser shows no notification", error);
      }
    },
    clear: async () => {
      const own = tagOf("#");
      line = "";
      const ofWorker = (await (await findWorker())?.getNotifications()) ?? [];
      const left = ofWorker.filter(({ tag }) => tag.startsWith(own));
      for (const notification of [...shown, ...left]) notification.close();
      shown.clear();
    },
  };
}

/** The server knows this browser by it. */
function keepToken(texts: TextStorage): string {
  const kept = texts.getItem(TOKEN_KEY);
  if (kept) return kept;
  const token = uuid();
  keepText(texts, TOKEN_KEY, token);
  return token;
}

/** Where there is one, it has to show the notifications: phones allow no page to. */
async function findWorker(): Promise<ServiceWorkerRegistration | undefined> {
  const registration = await navigator.serviceWorker?.getRegistration();
  return registration?.active ? registration : undefined;
}

function showNotification(notice: Notice, options: NotificationOptions): Notification {
  const notification = new Notification(notice.title, options);
  notification.onclick = () => {
    window.focus();
    notification.close();
    location.hash = notice.hash;
  };
  return notification;
}

/** Two tabs that hear of the same alert show it once. */
function optionsOf({ text, hash }: Notice, tag: string): NotificationOptions {
  return { body: text, tag, data: hash };
}
