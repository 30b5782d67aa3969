/*
 * Runs before the client, as soon as the page has come. Browsers that can't run the client must
 * understand all of it.
 */

/** After this time, somebody may be at work here already. */
const RENEWAL_TIMEOUT_MS = 2000;

const place = document.getElementById("client");
place?.querySelector("a")?.addEventListener("click", (event) => {
  // The link alone would forget the place within the client.
  event.preventDefault();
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
  const files = document.querySelectorAll("[src^='./assets/'], [href^='./assets/']");
  const isNamed = (file: Element) =>
    newest.includes(file.getAttribute("src") ?? file.getAttribute("href") ?? "");
  if (newest === "" || [...files].every(isNamed)) return;
  location.reload();
  await new Promise(() => {});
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
