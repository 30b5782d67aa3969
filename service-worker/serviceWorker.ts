/**
 * Stores the files of the client, so that it opens without a connection. Answers requests for these files
 * only. The dashboard server may have the same address, and its requests always go to the server.
 *
 * Also opens the client when the user clicks a notification. With the development server, there is no service
 * worker.
 */

import { HOST_SIGN_IN_QUERY, requiresHostSignIn } from "../src/client/device/hostSignIn.ts";

const worker = self as unknown as ServiceWorkerGlobalScope;
/** A hash of the client's files, which the build sets. */
declare const __VERSION__: string;
/** The client's files, relative to the page. Their names differ between versions. */
declare const __FILES__: readonly string[];
/** The first script that the page of this version loads. */
declare const __ENTRY__: string;
/** The company's own style sheet, or an empty list in most builds. Its name is the same in all versions. */
declare const __BRANDING__: readonly string[];

const pageUrl = worker.registration.scope;
/** Several clients can be on the same host, each under its own path. */
const CACHE_PREFIX = `orvane-client ${pageUrl} `;
const CACHE_NAME = CACHE_PREFIX + __VERSION__;
/**
 * The names of caches in older versions, which didn't contain the path. No service worker that is still in
 * use reads them.
 */
const UNPREFIXED_CACHE_NAME = /^orvane-client [\da-f]{12}$/;
const brandingUrls = __BRANDING__.map((file) => pageUrl + file);
const ASSETS_URL = `${pageUrl}assets/`;
/** The client works without these files. Some hosts don't serve fonts, because they don't know their type. */
const OPTIONAL_FILES = /\.(?:woff2|svg)$/;
/**
 * How long to wait for an answer from a tab. After a longer wait, browsers would no longer let the worker
 * bring a tab to the front.
 */
const ANSWER_TIMEOUT_MS = 500;

worker.addEventListener("install", (event) => event.waitUntil(storeVersion()));

// No page uses an older service worker any more, so its files can be deleted. `claim` also serves pages that
// were opened before there was a service worker. Otherwise, the host may soon lack the files that they
// haven't loaded yet.
worker.addEventListener("activate", (event) => {
  event.waitUntil(deleteOlderVersions().then(() => worker.clients.claim()));
});

worker.addEventListener("fetch", (event) => {
  const { request } = event;
  const { method, mode, url } = request;
  if (method !== "GET") return;
  const isOpening = mode === "navigate" && isClientPage(url);
  // Don't send any other request meanwhile. It could start another sign-in, and some hosts only accept the
  // latest one.
  if (isOpening && url.endsWith(HOST_SIGN_IN_QUERY)) event.respondWith(openHostSignIn(request));
  else if (isOpening) {
    event.respondWith(answerFromCache(request, pageUrl));
    event.waitUntil(updateStoredHeaders().catch(() => undefined));
  }
  // The identity service sends the user back to this page. Browsers may cache it for days, so the worker
  // always checks for a newer one.
  else if (url === `${pageUrl}signed-in.html`)
    event.respondWith(fetch(url, { cache: "no-cache", redirect: "manual" }));
  else if (url.startsWith(ASSETS_URL) || brandingUrls.includes(url))
    event.respondWith(answerFromCache(request, url));
});

// Each page sends this message soon after its start.
worker.addEventListener("message", (event) => event.waitUntil(storeDeletedFiles()));

worker.addEventListener("notificationclick", (event) => {
  const { notification } = event;
  notification.close();
  event.waitUntil(openNotification(notification));
});

/** Brings a tab of the notified user to the front, or opens one, and shows the page of the notification. */
async function openNotification({ data: hash, tag }: Notification): Promise<void> {
  const windows = await worker.clients.matchAll({ type: "window", includeUncontrolled: true });
  // The browser lists the last used tab first.
  const tabs = windows.filter(({ url }) => isClientPage(url));
  const notice = { hash, tag };
  const answers = await Promise.all(tabs.map((tab) => isTabOfNotifiedUser(tab, notice)));
  // Otherwise, use a suspended tab, which can't answer. Once it is in front, it ignores the notification if
  // that is for another user.
  const tab = tabs[answers.indexOf(true)] ?? tabs[answers.indexOf(undefined)];
  if (!tab) return void (await worker.clients.openWindow(pageUrl + hash));
  tab.postMessage(notice);
  await tab.focus();
}

/** Returns `undefined` if the tab is suspended or too busy to answer. */
function isTabOfNotifiedUser(tab: Client, notice: object): Promise<boolean | undefined> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => resolve(data === true);
    setTimeout(resolve, ANSWER_TIMEOUT_MS);
    tab.postMessage({ ...notice, isQuestion: true }, [port2]);
  });
}

/**
 * Stores all required files of this version, or none. The page is stored last, because a version only counts
 * as complete with its page.
 */
async function storeVersion(): Promise<void> {
  const files: [string, Response][] = [];
  for (const file of [...__FILES__, ...__BRANDING__]) {
    const cache = __BRANDING__.includes(file) ? "reload" : "default";
    let response = await fetch(file, { cache });
    // The browser may have cached an error page, if it requested the file before the host had it.
    if (!hasExpectedType(file, response)) response = await fetch(file, { cache: "reload" });
    if (hasExpectedType(file, response)) files.push([file, response]);
    else if (!OPTIONAL_FILES.test(file)) throw new Error(`${file} is missing`);
    // The files are loaded one after another. All at once, they would slow down the user's own requests on a
    // slow connection.
    await response.clone().arrayBuffer();
  }
  const start = await fetch(pageUrl, { cache: "reload" });
  if (!start.ok || start.redirected || !(await start.clone().text()).includes(__ENTRY__)) {
    throw new Error("The page belongs to another version");
  }
  // The cache that was created last counts as the newest. This is also true if the host has gone back to an
  // older version.
  await caches.delete(CACHE_NAME);
  const cache = await caches.open(CACHE_NAME);
  try {
    await Promise.all(files.map(([file, response]) => cache.put(file, response)));
    await cache.put(pageUrl, start);
  } catch (error) {
    // An incomplete version is useless, and takes up storage that is already short.
    await caches.delete(CACHE_NAME);
    throw error;
  }
}

/**
 * Stores the files again if the browser has deleted them. Otherwise, the client couldn't open without a
 * connection, because browsers don't reinstall the service worker in this case.
 */
async function storeDeletedFiles(): Promise<void> {
  // If this fails, the next page tries again.
  if (!(await findStored(pageUrl))) await storeVersion().catch(() => undefined);
}

/**
 * Stores the page again if only its headers have changed, such as its content security policy. The page
 * couldn't request this itself if its stored policy forbids all scripts.
 */
async function updateStoredHeaders(): Promise<void> {
  const stored = await findStored(pageUrl);
  if (!stored) return;
  const { cacheName, response } = stored;
  const current = await fetch(pageUrl, { cache: "reload" });
  const isSame = (await current.clone().text()) === (await response.text());
  // Meanwhile, a newer version may have replaced this one.
  if (!isSame || current.redirected || !(await caches.has(cacheName))) return;
  await (await caches.open(cacheName)).put(pageUrl, current);
}

/** Newer versions stay, because another worker may be storing one right now. */
async function deleteOlderVersions(): Promise<void> {
  const versions = await listCacheNames();
  const older = versions.slice(0, Math.max(0, versions.indexOf(CACHE_NAME)));
  const unprefixed = (await caches.keys()).filter((name) => UNPREFIXED_CACHE_NAME.test(name));
  await Promise.all([...older, ...unprefixed].map((name) => caches.delete(name)));
}

/** Returns the names of the caches, the oldest first. */
async function listCacheNames(): Promise<string[]> {
  return (await caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX));
}

async function answerFromCache(request: Request, address: string): Promise<Response> {
  const stored = await findStored(address);
  if (!stored) return fetch(request);
  // The page requests a file with "reload" if it couldn't use the stored one.
  const isBroken = request.cache === "reload" && address !== pageUrl;
  return (isBroken && (await reloadStoredFile(stored.cacheName, address))) || stored.response;
}

/**
 * Returns the file from the newest complete version that has it, even if an older service worker is still
 * active. The file names differ between versions, so a page never gets a file of another version.
 */
async function findStored(address: string) {
  for (const cacheName of (await listCacheNames()).reverse()) {
    const response = await caches.match(address, { cacheName, ignoreVary: true });
    if (response) return { cacheName, response };
  }
  return undefined;
}

/**
 * Returns the host's sign-in page if the host requires a sign-in. Otherwise, redirects to the stored page.
 */
async function openHostSignIn(request: Request): Promise<Response> {
  const response = await fetch(request).catch(() => undefined);
  return response && (await requiresHostSignIn(response)) ? response : Response.redirect(pageUrl);
}

/** Loads the file again and stores it. Returns `undefined` if the host has no usable file. */
async function reloadStoredFile(cacheName: string, address: string): Promise<Response | undefined> {
  try {
    const response = await fetch(address, { cache: "reload" });
    if (!hasExpectedType(address, response)) return undefined;
    const cache = await caches.open(cacheName);
    await cache.put(address, response.clone());
    return response;
  } catch {
    return undefined;
  }
}

function isClientPage(url: string): boolean {
  const { origin, pathname } = new URL(url);
  return [pageUrl, `${pageUrl}index.html`].includes(origin + pathname);
}

/**
 * Some hosts send an HTML page if a file no longer exists. Others send scripts as plain text, which browsers
 * don't run.
 */
function hasExpectedType(file: string, { headers, ok }: Response): boolean {
  const type = headers.get("content-type") ?? "";
  return ok && (file.endsWith(".js") ? /script/i.test(type) : !/^text\/html/i.test(type));
}
