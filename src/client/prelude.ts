/*
 * Runs before the client, as soon as the page has come. Browsers that can't run the client must
 * understand all of it.
 */

/** After this time, somebody may be at work here already. */
const RENEWAL_TIMEOUT_MS = 2000;

/** Nobody waits longer for files that are fetched once more. */
const REPAIR_TIMEOUT_MS = 10_000;

const place = document.getElementById("client");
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
if (isTooOld()) place?.classList.add("is-too-old");
else {
  // The first page waits for both, and for what an organisation has put beside this page.
  globalThis.managedSettings = Promise.all([
    ask("managed-settings.json", { cache: "no-store" }),
    renew(),
  ]).then(([settings]) => settings);
}

/** The last of what the client needs came with Safari 16.4, Chrome 111 and Firefox 121. */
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
  const newest = await ask(location.href, { cache: "no-cache", signal });
  if (newest === "" || listFiles().every((file) => newest.includes(file))) return;
  location.reload();
  await new Promise(() => {});
}

/** What has come cut off, or as another kind of file, browsers keep like any other, also after a reload. */
async function repair(): Promise<void> {
  const signal = AbortSignal.timeout(REPAIR_TIMEOUT_MS);
  await Promise.all(listFiles().map((file) => ask(file, { cache: "reload", signal })));
}

/** The files of this version that the page names. */
function listFiles(): string[] {
  const files = document.querySelectorAll("[src^='./assets/'], [href^='./assets/']");
  return [...files].map((file) => file.getAttribute("src") ?? file.getAttribute("href") ?? "");
}

/** Empty where nothing comes. */
async function ask(address: string, options: RequestInit): Promise<string> {
  try {
    const response = await fetch(address, options);
    return response.ok ? await response.text() : "";
  } catch {
    return "";
  }
}
