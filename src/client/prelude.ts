/*
 * Runs before the client, as soon as the page has come. Browsers that can't run the client must
 * understand all of it. It imports nothing, as plain scripts can't while developing.
 */

/** After this time, somebody may be at work here already. */
const RENEWAL_TIMEOUT_MS = 2000;

/** Nobody waits longer for files that are fetched once more. */
const REPAIR_TIMEOUT_MS = 10_000;

let repairing: Promise<void> | undefined;

const place = document.getElementById("client");
colourStart();
place?.querySelector("a")?.addEventListener("click", async (event) => {
  // The link alone would forget the place within the client.
  event.preventDefault();
  // All files have come, and there is no client.
  if (document.readyState === "complete") {
    // Put in anew, the page shows that it is loading, and nobody taps twice.
    place.classList.remove("has-failed");
    place.append(...place.children);
    await repair();
  }
  location.reload();
});
// So the build tells of a part that was to come later. Only a new page asks for it again.
addEventListener("vite:preloadError", () => {
  globalThis.repairFiles = repair;
  void repair();
});
if (isTooOld()) place?.classList.add("is-too-old");
else {
  // The first page waits for both, and for what an organisation has put beside this page.
  globalThis.managedSettings = Promise.all([
    // Who is here for the first time can't go on without them.
    ask("managed-settings.json", { cache: "no-store" }, 1),
    renew(),
  ]).then(([settings]) => settings);
}

/** The colours of a server come late, and a dark page is not to begin with a bright one. */
function colourStart(): void {
  try {
    // The client names what it keeps after its path (`ownPath`).
    const { pathname } = new URL(".", location.href);
    const name = `${pathname === "/" ? "" : pathname}startColours`;
    document.documentElement.style.cssText = localStorage.getItem(name) ?? "";
  } catch {
    // A browser that keeps nothing for this page begins in the client's own colours.
  }
}

/**
 * Asks for what each browser learned last of all that the client is written in: Safari lookbehinds,
 * Chrome `color-mix`, Firefox `:has`.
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

/** Without a service worker, browsers may show this page for days after it was replaced. */
async function renew(): Promise<void> {
  const [visit] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  // Without its kind, nobody knows whether the page was just loaded anew for this.
  if (!visit || visit.type === "reload" || navigator.serviceWorker?.controller) return;
  const signal = AbortSignal.timeout(RENEWAL_TIMEOUT_MS);
  if ((await isNewest(signal)) !== false) return;
  location.reload();
  await new Promise(() => {});
}

/** Undefined where the host doesn't answer. */
async function isNewest(signal: AbortSignal): Promise<boolean | undefined> {
  const newest = await ask(location.href, { cache: "no-cache", signal });
  return newest === "" ? undefined : listFiles().every((file) => newest.includes(file));
}

/** Parts that fail together are fetched together. */
function repair(): Promise<void> {
  repairing ??= fetchAnew().finally(() => {
    repairing = undefined;
  });
  return repairing;
}

/**
 * What has come cut off, or as another kind of file, the browser and the service worker keep like any
 * other, also after a reload.
 */
async function fetchAnew(): Promise<void> {
  const signal = AbortSignal.timeout(REPAIR_TIMEOUT_MS);
  // What the host no longer has must stay, also for other tabs.
  if (!(await isNewest(signal))) return;
  const folder = new URL("assets/", document.baseURI).href;
  const named = listFiles().map((file) => new URL(file, document.baseURI).href);
  const asked = performance.getEntriesByType("resource").map(({ name }) => name);
  const files = [...new Set([...named, ...asked])].filter(
    (file) => file.startsWith(folder) && /\.(?:js|css)$/.test(file),
  );
  await Promise.all(files.map((file) => ask(file, { cache: "reload", signal })));
}

/** The files of this version that the page names. */
function listFiles(): string[] {
  const files = document.querySelectorAll("[src^='./assets/'], [href^='./assets/']");
  return [...files].map((file) => file.getAttribute("src") ?? file.getAttribute("href") ?? "");
}

/** Empty where nothing comes. What got lost, or failed at the host, is asked for as many times more. */
async function ask(address: string, options: RequestInit, timesMore = 0): Promise<string> {
  try {
    const response = await fetch(address, options);
    if (response.ok) return await response.text();
    if (response.status < 500) return "";
  } catch {
    // The line may be back for the next one.
  }
  return timesMore > 0 ? ask(address, options, timesMore - 1) : "";
}
