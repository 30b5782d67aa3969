/**
 * Stores the files of the client, so that it opens without a connection. Answers requests for these files
 * only. The dashboard server may have the same address, and its requests always go to the server.
 *
 * Also opens the client when the user clicks a notification. With the development server, there is no service
 * worker.
 */

import { isGate, VISIT } from "../src/client/device/gate.ts";

const worker = self as unknown as ServiceWorkerGlobalScope;
/** A hash of the client's files, which the build sets. */
declare const __VERSION__: string;
/** The client's files, relative to the page. Their names differ between versions. */
declare const __FILES__: readonly string[];
/** The first script that the page of this version loads. */
declare const __ENTRY__: string;
/** The company's own style sheet, or an empty list in most builds. Its name is the same in all versions. */
declare const __BRANDING__: readonly string[];

const page = worker.registration.scope;
/** Several clients can be on the same host, each under its own path. */
const CACHES = `orvane-client ${page} `;
const CACHE = CACHES + __VERSION__;
/**
 * The names of caches in older versions, which didn't contain the path. No service worker that is still in
 * use reads them.
 */
const EARLIER_CACHE = /^orvane-client [\da-f]{12}$/;
const branding = __BRANDING__.map((file) => page + file);
const FOLDER = `${page}assets/`;
/** The client works without these files. Some hosts don't serve fonts, because they don't know their type. */
const HAS_STAND_IN = /\.(?:woff2|svg)$/;
/**
 * How long to wait for an answer from a tab. After a longer wait, browsers would no longer let the worker
 * bring a tab to the front.
 */
const ANSWER_TIMEOUT_MS = 500;

worker.addEventListener("install", (event) => event.waitUntil(fetchVersion()));

// No page uses an older service worker any more, so its files can be deleted. `claim` also serves pages that
// were opened before there was a service worker. Otherwise, the host may soon lack the files that they
// haven't loaded yet.
worker.addEventListener("activate", (event) => {
  event.waitUntil(dropOlderVersions().then(() => worker.clients.claim()));
});

worker.addEventListener("fetch", (event) => {
  const { request } = event;
  const { method, mode, url } = request;
  if (method !== "GET") return;
  const isOpening = mode === "navigate" && isPage(url);
  // Don't send any other request meanwhile. It could start another sign-in, and some hosts only accept the
  // latest one.
  if (isOpening && url.endsWith(VISIT)) event.respondWith(visitHost(request));
  else if (isOpening) {
    event.respondWith(answer(request, page));
    event.waitUntil(renewPolicy().catch(() => undefined));
  }
  // The identity service sends the user back to this page. Browsers may cache it for days, so the worker
  // always checks for a newer one.
  else if (url === `${page}signed-in.html`)
    event.respondWith(fetch(url, { cache: "no-cache", redirect: "manual" }));
  else if (url.startsWith(FOLDER) || branding.includes(url))
    event.respondWith(answer(request, url));
});

// Each page sends this message soon after its start.
worker.addEventListener("message", (event) => event.waitUntil(keepAgain()));

worker.addEventListener("notificationclick", (event) => {
  const { notification } = event;
  notification.close();
  event.waitUntil(openClient(notification));
});

/** Brings a tab of the notified user to the front, or opens one, and shows the page of the notification. */
async function openClient({ data: hash, tag }: Notification): Promise<void> {
  const windows = await worker.clients.matchAll({ type: "window", includeUncontrolled: true });
  // The browser lists the last used tab first.
  const tabs = windows.filter(({ url }) => isPage(url));
  const notice = { hash, tag };
  const answers = await Promise.all(tabs.map((tab) => askWhetherOwn(tab, notice)));
  // Otherwise, use a suspended tab, which can't answer. Once it is in front, it ignores the notification if
  // that is for another user.
  const tab = tabs[answers.indexOf(true)] ?? tabs[answers.indexOf(undefined)];
  if (!tab) return void (await worker.clients.openWindow(page + hash));
  tab.postMessage(notice);
  await tab.focus();
}

/** Returns `undefined` if the tab is suspended or too busy to answer. */
function askWhetherOwn(tab: Client, notice: object): Promise<boolean | undefined> {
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
async function fetchVersion(): Promise<void> {
  const files: [string, Response][] = [];
  for (const file of [...__FILES__, ...__BRANDING__]) {
    const cache = __BRANDING__.includes(file) ? "reload" : "default";
    let response = await fetch(file, { cache });
    // The browser may have cached an error page, if it requested the file before the host had it.
    if (!isOfKind(file, response)) response = await fetch(file, { cache: "reload" });
    if (isOfKind(file, response)) files.push([file, response]);
    else if (!HAS_STAND_IN.test(file)) throw new Error(`${file} is missing`);
    // The files are loaded one after another. All at once, they would slow down the user's own requests on a
    // slow connection.
    await response.clone().arrayBuffer();
  }
  const start = await fetch(page, { cache: "reload" });
  if (!start.ok || start.redirected || !(await start.clone().text()).includes(__ENTRY__)) {
    throw new Error("The page belongs to another version");
  }
  // The cache that was created last counts as the newest. This is also true if the host has gone back to an
  // older version.
  await caches.delete(CACHE);
  const cache = await caches.open(CACHE);
  try {
    await Promise.all(files.map(([file, response]) => cache.put(file, response)));
    await cache.put(page, start);
  } catch (error) {
    // An incomplete version is useless, and takes up storage that is already short.
    await caches.delete(CACHE);
    throw error;
  }
}

/**
 * Stores the files again if the browser has deleted them. Otherwise, the client couldn't open without a
 * connection, because browsers don't reinstall the service worker in this case.
 */
async function keepAgain(): Promise<void> {
  // If this fails, the next page tries again.
  if (!(await findKept(page))) await fetchVersion().catch(() => undefined);
}

/**
 * Stores the page again if only its headers have changed, such as its content security policy. The page
 * couldn't request this itself if its stored policy forbids all scripts.
 */
async function renewPolicy(): Promise<void> {
  const kept = await findKept(page);
  if (!kept) return;
  const { cacheName, response } = kept;
  const newest = await fetch(page, { cache: "reload" });
  const isSame = (await newest.clone().text()) === (await response.text());
  // Meanwhile, a newer version may have replaced this one.
  if (!isSame || newest.redirected || !(await caches.has(cacheName))) return;
  await (await caches.open(cacheName)).put(page, newest);
}

/** Newer versions stay, because another worker may be storing one right now. */
async function dropOlderVersions(): Promise<void> {
  const versions = await listVersions();
  const older = versions.slice(0, Math.max(0, versions.indexOf(CACHE)));
  const earlier = (await caches.keys()).filter((name) => EARLIER_CACHE.test(name));
  await Promise.all([...older, ...earlier].map((name) => caches.delete(name)));
}

/** Returns the names of the caches, the oldest first. */
async function listVersions(): Promise<string[]> {
  return (await caches.keys()).filter((name) => name.startsWith(CACHES));
}

async function answer(request: Request, address: string): Promise<Response> {
  const kept = await findKept(address);
  if (!kept) return fetch(request);
  // The page requests a file with "reload" if it couldn't use the stored one.
  const isBroken = request.cache === "reload" && address !== page;
  return (isBroken && (await renew(kept.cacheName, address))) || kept.response;
}

/**
 * Returns the file from the newest complete version that has it, even if an older service worker is still
 * active. The file names differ between versions, so a page never gets a file of another version.
 */
async function findKept(address: string) {
  for (const cacheName of (await listVersions()).reverse()) {
    const response = await caches.match(address, { cacheName, ignoreVary: true });
    if (response) return { cacheName, response };
  }
  return undefined;
}

/**
 * Returns the host's sign-in page if the host requires a sign-in. Otherwise, redirects to the stored page.
 */
async function visitHost(request: Request): Promise<Response> {
  const found = await fetch(request).catch(() => undefined);
  return found && (await isGate(found)) ? found : Response.redirect(page);
}

/** Loads the file again and stores it. Returns `undefined` if the host has no usable file. */
async function renew(cacheName: string, address: string): Promise<Response | undefined> {
  try {
    const response = await fetch(address, { cache: "reload" });
    if (!isOfKind(address, response)) return undefined;
    const cache = await caches.open(cacheName);
    await cache.put(address, response.clone());
    return response;
  } catch {
    return undefined;
  }
}

function isPage(url: string): boolean {
  const { origin, pathname } = new URL(url);
  return [page, `${page}index.html`].includes(origin + pathname);
}

/**
 * Some hosts send an HTML page if a file no longer exists. Others send scripts as plain text, which browsers
 * don't run.
 */
function isOfKind(file: string, { headers, ok }: Response): boolean {
  const type = headers.get("content-type") ?? "";
  return ok && (file.endsWith(".js") ? /script/i.test(type) : !/^text\/html/i.test(type));
}
