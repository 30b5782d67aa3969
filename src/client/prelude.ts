/*
 * Runs before the client, as soon as the page has loaded. Browsers that are too old for the client must
 * understand all of this code. It has no imports, because it is a plain script during development.
 */

/** After this time, the page no longer reloads, because the user may already be working. */
const RELOAD_TIMEOUT_MS = 2000;

/** The longest time that a reload waits until files have been fetched again. */
const REPAIR_TIMEOUT_MS = 10_000;

let runningRepair: Promise<void> | undefined;

const clientElement = document.getElementById("client");
applyStartColors();
clientElement?.querySelector("a")?.addEventListener("click", async (event) => {
  // Don't follow the link, because it leads to the start page. Reload the current page instead.
  event.preventDefault();
  // Everything has loaded, but the client hasn't started. One of its files may be damaged.
  if (document.readyState === "complete") {
    // Insert the elements again, which restarts the loading dots. Otherwise, the user might tap twice.
    clientElement.classList.remove("has-failed");
    clientElement.append(...clientElement.children);
    await repair();
  }
  location.reload();
});
// Vite fires this event if a part of the client can't be loaded. The browser requests it again only after a
// reload, which first waits for `repairFiles`.
addEventListener("vite:preloadError", () => {
  globalThis.repairFiles = repair;
  void repair();
});
if (isTooOld()) clientElement?.classList.add("is-too-old");
else {
  // The first page waits for the organisation's settings, and for the check whether this page is outdated.
  globalThis.managedSettings = Promise.all([
    // If this request fails, it is repeated once, because new users can't continue without these settings.
    fetchText("managed-settings.json", { cache: "no-store" }, 1),
    reloadIfOutdated(),
  ]).then(([settings]) => settings);
}

/**
 * Starts the client in the server's colours of the last visit, because the current ones load late. Otherwise,
 * a dark client would start with a bright page.
 */
function applyStartColors(): void {
  try {
    // The client adds its path to the keys of everything that it stores (`clientBasePath`).
    const { pathname } = new URL(".", location.href);
    const name = `${pathname === "/" ? "" : pathname}startColours`;
    document.documentElement.style.cssText = localStorage.getItem(name) ?? "";
  } catch {
    // The browser doesn't let this page store anything. The client starts in its own colours.
  }
}

/**
 * Checks the newest feature that the client needs of each browser: lookbehinds in Safari, `color-mix` in
 * Chrome, `:has` in Firefox.
 */
function isTooOld(): boolean {
  const lookbehind = "(?<!a)b";
  try {
    new RegExp(lookbehind);
  } catch {
    return true;
  }
  return !CSS.supports("color: color-mix(in srgb, red, red)") || !CSS.supports("selector(:has(a))");
}

/**
 * Reloads the page if there is a newer version. Without a service worker, browsers may show the old one for
 * days.
 */
async function reloadIfOutdated(): Promise<void> {
  const [visit] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  // Without this entry, the client can't know whether the page was already reloaded, and could reload it
  // forever.
  if (!visit || visit.type === "reload" || navigator.serviceWorker?.controller) return;
  const signal = AbortSignal.timeout(RELOAD_TIMEOUT_MS);
  if ((await isNewestVersion(signal)) !== false) return;
  location.reload();
  await new Promise(() => {});
}

/**
 * Whether this page belongs to the newest version of the client. Undefined if the web host doesn't answer.
 */
async function isNewestVersion(signal: AbortSignal): Promise<boolean | undefined> {
  const newest = await fetchText(location.href, { cache: "no-cache", signal });
  return newest === "" ? undefined : listLinkedFiles().every((file) => newest.includes(file));
}

/** Fetches all files of the client again, but only once if several files fail to load at the same time. */
function repair(): Promise<void> {
  runningRepair ??= refetchFiles().finally(() => {
    runningRepair = undefined;
  });
  return runningRepair;
}

/**
 * Fetches all files of the client again. The browser and the service worker may have stored a file that is
 * incomplete or of the wrong type. They would use it even after a reload.
 */
async function refetchFiles(): Promise<void> {
  const signal = AbortSignal.timeout(REPAIR_TIMEOUT_MS);
  // If there is a newer version, the web host no longer has the files of this one. Keep the stored files,
  // because other tabs still need them.
  if (!(await isNewestVersion(signal))) return;
  const folder = new URL("assets/", document.baseURI).href;
  const linkedFiles = listLinkedFiles().map((file) => new URL(file, document.baseURI).href);
  const requestedFiles = performance.getEntriesByType("resource").map(({ name }) => name);
  const files = [...new Set([...linkedFiles, ...requestedFiles])].filter(
    (file) => file.startsWith(folder) && /\.(?:js|css)$/.test(file),
  );
  await Promise.all(files.map((file) => fetchText(file, { cache: "reload", signal })));
}

/** Returns the files of this version that the page links to. */
function listLinkedFiles(): string[] {
  const files = document.querySelectorAll("[src^='./assets/'], [href^='./assets/']");
  return [...files].map((file) => file.getAttribute("src") ?? file.getAttribute("href") ?? "");
}

/**
 * Returns an empty text if the request fails. After a lost connection or a server error, the request is
 * repeated up to `retries` times.
 */
async function fetchText(address: string, options: RequestInit, retries = 0): Promise<string> {
  try {
    const response = await fetch(address, options);
    if (response.ok) return await response.text();
    if (response.status < 500) return "";
  } catch {
    // Ignore the error, because the next attempt may succeed.
  }
  return retries > 0 ? fetchText(address, options, retries - 1) : "";
}
