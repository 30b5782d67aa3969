/**
 * Lets the client open without a line. It holds the files of one version of the client and answers
 * for exactly these: the dashboard server may stand at the same address, and is always asked itself.
 *
 * Push messages belong here too. Add listeners for `push` and `notificationclick` below; the page
 * subscribes with `(await navigator.serviceWorker.ready).pushManager`. Without a build, on the
 * development server, there is no worker and `ready` never settles.
 */

const worker = self as unknown as ServiceWorkerGlobalScope;
/** Written by the build: another version has another name, and its files have other names too. */
declare const __VERSION__: string;
/** Relative to the page. */
declare const __FILES__: readonly string[];
/** The first script that the page of this version loads. */
declare const __ENTRY__: string;

const CACHES = "orvane-client ";
const CACHE = CACHES + __VERSION__;
const page = worker.registration.scope;
const files = new Set(__FILES__.map((file) => new URL(file, page).href));

worker.addEventListener("install", (event) => event.waitUntil(fetchVersion()));

worker.addEventListener("activate", (event) => event.waitUntil(dropOtherVersions()));

worker.addEventListener("fetch", (event) => {
  const { method, mode, url } = event.request;
  if (method !== "GET") return;
  if (mode === "navigate" ? isPage(url) : files.has(url)) {
    event.respondWith(answer(event.request, mode === "navigate" ? page : url));
  }
});

/** A page that has just started asks for the newest version. Others that run keep theirs. */
worker.addEventListener("message", (event) => {
  if (event.data === "start") event.waitUntil(takeOver());
});

/** All files of the version or, while another one is being put in their place, none. */
async function fetchVersion(): Promise<void> {
  const fetched = await Promise.all(
    [...files].map(async (url) => {
      const response = await fetch(url);
      // Some hosts answer with the page for a file that is gone.
      if (!response.ok || isMarkup(response)) throw new Error(`${url} is missing`);
      return [url, response] as const;
    }),
  );
  const start = await fetch(page, { cache: "reload" });
  if (!start.ok || start.redirected || !(await start.clone().text()).includes(__ENTRY__)) {
    throw new Error("The page is not of this version");
  }
  const cache = await caches.open(CACHE);
  await Promise.all([[page, start] as const, ...fetched].map((each) => cache.put(...each)));
}

async function dropOtherVersions(): Promise<void> {
  const names = await caches.keys();
  const others = names.filter((name) => name.startsWith(CACHES) && name !== CACHE);
  await Promise.all(others.map((name) => caches.delete(name)));
}

async function answer(request: Request, url: string): Promise<Response> {
  const cache = await caches.open(CACHE);
  return (await cache.match(url, { ignoreVary: true })) ?? fetch(request);
}

async function takeOver(): Promise<void> {
  const windows = await worker.clients.matchAll({ type: "window", includeUncontrolled: true });
  if (windows.filter(({ url }) => isPage(url)).length <= 1) await worker.skipWaiting();
}

function isPage(url: string): boolean {
  const { origin, pathname } = new URL(url);
  return [page, `${page}index.html`].includes(origin + pathname);
}

function isMarkup({ headers }: Response): boolean {
  return headers.get("content-type")?.startsWith("text/html") === true;
}
