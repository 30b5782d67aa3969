import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/RecordStore.ts";
import { uuid } from "../../shared/core/uuid.ts";
import type { Notice, PushService } from "./Device.ts";
import { describeBrowser } from "./describeBrowser.ts";
import { saveText } from "./saveText.ts";
import { shareEventStream } from "./shareEventStream.ts";
import { announceVisibility, isAnyTabVisible } from "./tabVisibility.ts";

const TOKEN_KEY = "registrationId";

/** In a browser, the page itself receives the alerts from the server. The browser only shows them. */
export function createWebPush(texts: TextStorage): PushService {
  const token = getOrCreateToken(texts);
  const { os, browserName } = describeBrowser(navigator.userAgent, navigator.maxTouchPoints > 0);
  const shown = new Set<Notification>();
  /**
   * The name of the event stream with the alerts for the user and data set of this page. Other tabs may have
   * others.
   */
  let streamName = "";
  const buildTag = (hash: string) => `${streamName} ${hash}`;
  // When the user taps a notification, the service worker asks all tabs whether it belongs to them. It then
  // sends one of these tabs to the notification's page.
  navigator.serviceWorker?.addEventListener("message", ({ data, ports }) => {
    if (typeof data?.hash !== "string") return;
    // Older service workers send no tag, and their messages are always for this tab.
    const isOwn = (data.tag ?? buildTag(data.hash)) === buildTag(data.hash);
    ports[0]?.postMessage(isOwn);
    if (isOwn && !data.isQuestion) location.hash = data.hash;
  });
  return {
    identity: { platform: os, model: browserName, serial: "", uuid: token, isVirtual: false },
    register: async () => token,
    listen: async (stream, signal) => {
      streamName = stream.name;
      const ended = new AbortController();
      announceVisibility(streamName, ended.signal).catch((error) =>
        log.warn("Other tabs don't know of this one", error),
      );
      await shareEventStream(stream, signal).finally(() => ended.abort());
    },
    askPermission: () => {
      // iOS suspends apps in the background, so the client could not show any notifications.
      if (os === "iOS") return;
      // Notifications are not available on plain HTTP pages.
      if (!globalThis.Notification || Notification.permission !== "default") return;
      if (navigator.userActivation.isActive) void Notification.requestPermission();
    },
    notify: async (notice) => {
      if (globalThis.Notification?.permission !== "granted") return;
      try {
        if (await isAnyTabVisible(streamName)) return;
        const worker = await findWorker();
        const options = buildOptions(notice, buildTag(notice.hash));
        if (worker) await worker.showNotification(notice.title, options);
        else shown.add(showNotification(notice, options));
      } catch (error) {
        log.warn("The browser shows no notification", error);
      }
    },
    clear: async () => {
      const tagPrefix = buildTag("#");
      streamName = "";
      const workerNotifications = (await (await findWorker())?.getNotifications()) ?? [];
      const ownNotifications = workerNotifications.filter(({ tag }) => tag.startsWith(tagPrefix));
      for (const notification of [...shown, ...ownNotifications]) notification.close();
      shown.clear();
    },
  };
}

/** Returns the token with which the server identifies this browser. It is created once and then stored. */
function getOrCreateToken(texts: TextStorage): string {
  const stored = texts.getItem(TOKEN_KEY);
  if (stored) return stored;
  const token = uuid();
  saveText(texts, TOKEN_KEY, token);
  return token;
}

/** If there is a service worker, it must show the notifications, because phones don't let pages do this. */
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

/** If two tabs get the same alert, browsers show only one notification with this tag. */
function buildOptions({ text, hash }: Notice, tag: string): NotificationOptions {
  return { body: text, tag, data: hash };
}
