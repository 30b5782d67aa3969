/**
 * Lets the client open without a line. It holds the files of the client and answers for exactly
 * these: the dashboard server may stand at the same address, and is always asked itself.
 *
 * It also leads from a notification to the client. Without a build, on the development server, there
 * is no worker.
 */

import { isGate, VISIT } from "../src/client/device/gate.ts";

const worker = self as unknown as ServiceWorkerGlobalScope;
/** Written by the build: another version has another name, and its files have other names too. */
declare const __VERSION__: string;
/** Relative to the page. */
declare const __FILES__: readonly string[];
/** The first script that the page of this version loads. */
declare const __ENTRY__: string;
/** The style sheet of a branded build, whose name tells no version; empty for others. */
declare const __BRANDING__: readonly string[];

const page = worker.registration.scope;
/** A host may have several clients, each below a path of its own. */
const CACHES = `orvane-client ${page} `;
const CACHE = CACHES + __VERSION__;
/** How caches were called before they named a path. No worker that still serves a page reads them. */
const EARLIER_CACHE = /^orvane-client [\da-f]{12}$/;
const branding = __BRANDING__.map((file) => page + file);
const FOLDER = `${page}assets/`;
/** Some hosts serve no fonts, as they don't know their kind. Browsers have others. */
const HAS_STAND_IN = /\.(?:woff2|svg)$/;
/** Tabs that are awake answer at once, and browsers bring one to the front only soon after a tap. */
const ANSWER_TIMEOUT_MS = 500;

worker.addEventListener("install", (event) => event.waitUntil(fetchVersion()));

// By now no page runs that an older worker has served. One that was opened before there was any worker
// needs this one too: the rest of its files may be gone from the host, or out of reach, at any time.
worker.addEventListener("activate", (event) => {
  event.waitUntil(dropOlderVersions().then(() => worker.clients.claim()));
});

worker.addEventListener("fetch", (event) => {
  const { request } = event;
  const { method, mode, url } = request;
  if (method !== "GET") return;
  const isOpening = mode === "navigate" && isPage(url);
  // Nothing else is asked meanwhile: some hosts let only those in whom they have sent to their sign-in last.
  if (isOpening && url.endsWith(VISIT)) event.respondWith(visitHost(request));
  else if (isOpening) {
    event.respondWith(answer(request, page));
    event.waitUntil(renewPolicy().catch(() => undefined));
  }
  // Who turns back from the identity service comes to this page, which browsers may keep for days.
  else if (url === `${page}signed-in.html`)
    event.respondWith(fetch(url, { cache: "no-cache", redirect: "manual" }));
  else if (url.startsWith(FOLDER) || branding.includes(url))
    event.respondWith(answer(request, url));
});

// Each page says so soon after its start.
worker.addEventListener("message", (event) => event.waitUntil(keepAgain()));

worker.addEventListener("notificationclick", (event) => {
  const { notification } = event;
  notification.close();
  event.waitUntil(openClient(notification));
});

/** Brings a tab to the front that belongs to who was notified, at the place that the notification names. */
async function openClient({ data: hash, tag }: Notification): Promise<void> {
  const windows = await worker.clients.matchAll({ type: "window", includeUncontrolled: true });
  // The one that was used last comes first.
  const tabs = windows.filter(({ url }) => isPage(url));
  const notice = { hash, tag };
  const answers = await Promise.all(tabs.map((tab) => askWhetherOwn(tab, notice)));
  // One that sleeps is woken, and goes there then if it is the right one.
  const tab = tabs[answers.indexOf(true)] ?? tabs[answers.indexOf(undefined)];
  if (!tab) return void (await worker.clients.openWindow(page + hash));
  tab.postMessage(notice);
  await tab.focus();
}

/** Undefined from a tab that sleeps, or is too busy to answer. */
function askWhetherOwn(tab: Client, notice: object): Promise<boolean | undefined> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => resolve(data === true);
    setTimeout(resolve, ANSWER_TIMEOUT_MS);
    tab.postMessage({ ...notice, isQuestion: true }, [port2]);
  });
}

/** All files of the version that matter, or none. Its page comes last: with it, the version is complete. */
async function fetchVersion(): Promise<void> {
  const files: [string, Response][] = [];
  for (const file of [...__FILES__, ...__BRANDING__]) {
    const cache = __BRANDING__.includes(file) ? "reload" : "default";
    let response = await fetch(file, { cache });
    // Who came while it was not there yet may have been told to keep that answer for a year.
    if (!isOfKind(file, response)) response = await fetch(file, { cache: "reload" });
    if (isOfKind(file, response)) files.push([file, response]);
    else if (!HAS_STAND_IN.test(file)) throw new Error(`${file} is missing`);
    // One after another: together they would leave little of a slow line to what the user asks for.
    await response.clone().arrayBuffer();
  }
  const start = await fetch(page, { cache: "reload" });
  if (!start.ok || start.redirected || !(await start.clone().text()).includes(__ENTRY__)) {
    throw new Error("The page is not of this version");
  }
  // The newest is the one that was made last, also when the host has gone back to an older version.
  await caches.delete(CACHE);
  const cache = await caches.open(CACHE);
  try {
    await Promise.all(files.map(([file, response]) => cache.put(file, response)));
    await cache.put(page, start);
  } catch (error) {
    // Half a version helps nobody, and takes the room that was short.
    await caches.delete(CACHE);
    throw error;
  }
}

/** No browser installs a worker anew because the files are gone. Without them, nothing opens without a line. */
async function keepAgain(): Promise<void> {
  // Later pages ask again.
  if (!(await findKept(page))) await fetchVersion().catch(() => undefined);
}

/**
 * The page is kept with the policy of its host, which may allow another dashboard server by now, or scripts
 * at all: the page itself could not ask for that.
 */
async function renewPolicy(): Promise<void> {
  const kept = await findKept(page);
  if (!kept) return;
  const { cacheName, response } = kept;
  const newest = await fetch(page, { cache: "reload" });
  const isSame = (await newest.clone().text()) === (await response.text());
  // A newer version may have taken its place meanwhile.
  if (!isSame || newest.redirected || !(await caches.has(cacheName))) return;
  await (await caches.open(cacheName)).put(page, newest);
}

/** A newer one may be arriving, and is not this worker's to judge. */
async function dropOlderVersions(): Promise<void> {
  const versions = await listVersions();
  const older = versions.slice(0, Math.max(0, versions.indexOf(CACHE)));
  const earlier = (await caches.keys()).filter((name) => EARLIER_CACHE.test(name));
  await Promise.all([...older, ...earlier].map((name) => caches.delete(name)));
}

/** The oldest first. */
async function listVersions(): Promise<string[]> {
  return (await caches.keys()).filter((name) => name.startsWith(CACHES));
}

async function answer(request: Request, address: string): Promise<Response> {
  const kept = await findKept(address);
  if (!kept) return fetch(request);
  // A page asks so for what it could not use.
  const isBroken = request.cache === "reload" && address !== page;
  return (isBroken && (await renew(kept.cacheName, address))) || kept.response;
}

/**
 * From the newest complete version that has it, though an older worker may still be in charge. The
 * names of files tell their version, so a page never meets one of another.
 */
async function findKept(address: string) {
  for (const cacheName of (await listVersions()).reverse()) {
    const response = await caches.match(address, { cacheName, ignoreVary: true });
    if (response) return { cacheName, response };
  }
  return undefined;
}

/** Whoever has signed in there is led back to the page that is kept. */
async function visitHost(request: Request): Promise<Response> {
  const found = await fetch(request).catch(() => undefined);
  return found && (await isGate(found)) ? found : Response.redirect(page);
}

/** Undefined where the host has nothing better than what is kept. */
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

/** Some hosts answer with the page for a file that is gone, and browsers run no plain text. */
function isOfKind(file: string, { headers, ok }: Response): boolean {
  const type = headers.get("content-type") ?? "";
  return ok && (file.endsWith(".js") ? /script/i.test(type) : !/^text\/html/i.test(type));
}
