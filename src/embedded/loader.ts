import { createViewsPlaceholder } from "./viewsPlaceholder.ts";

/*
 * The script that pages load. Browsers may cache it for days, so it contains no version. Instead, it asks the
 * server for the newest files.
 */

export interface NewestFiles {
  readonly script: string;
  readonly styles: string;
  /** The scripts that are loaded when one of their views is first drawn. */
  readonly parts: readonly string[];
}

/** After this time, the loader no longer waits for files that the views can do without. */
const LOAD_TIMEOUT_MS = 10_000;

/** After this time, the import of this script fails. Views that load later are still shown. */
const REJECT_AFTER_MS = 30_000;

/**
 * The remaining parts load after this time. A user who is still here by then may leave the page open for
 * days.
 */
const PRELOAD_DELAY_MS = 60_000;

/** The other files are in the same folder as this script. */
const addressOf = (name: string) => new URL(/* @vite-ignore */ name, import.meta.url).href;

async function fetchNewestFiles(): Promise<NewestFiles> {
  const address = addressOf("newest.json");
  try {
    const signal = AbortSignal.timeout(LOAD_TIMEOUT_MS);
    return await (await fetch(address, { cache: "no-cache", signal })).json();
  } catch {
    // If the server doesn't answer, use the list from the browser's cache.
    return (await fetch(address, { cache: "force-cache" })).json();
  }
}

function loadLink(rel: "stylesheet" | "modulepreload", href: string): Promise<unknown> {
  const link = Object.assign(document.createElement("link"), { rel, href });
  const ended = new Promise((resolve) => {
    link.onload = resolve;
    // Without their styles, the views are still usable.
    link.onerror = resolve;
    setTimeout(resolve, LOAD_TIMEOUT_MS);
  });
  document.head.append(link);
  return ended;
}

/**
 * Loads all parts ahead of time. After an update, the server may no longer have the parts of this version,
 * and a reload would cost the user unsaved work.
 */
async function preloadParts(parts: readonly string[]): Promise<void> {
  try {
    for (const address of parts.map(addressOf)) {
      // Check first that the file is available: some browsers never repeat a failed import.
      const file = await fetch(address);
      if (!file.ok) return;
      await file.blob();
      await import(/* @vite-ignore */ address);
    }
  } catch {
    // Ignore the failure: each part is loaded again when it is needed.
  }
}

async function loadViews(): Promise<typeof EmbeddedViews> {
  const { script, styles, parts } = await fetchNewestFiles();
  void loadLink("modulepreload", addressOf(script));
  await loadLink("stylesheet", addressOf(styles));
  await import(/* @vite-ignore */ addressOf(script));
  setTimeout(() => void preloadParts(parts), PRELOAD_DELAY_MS);
  return EmbeddedViews;
}

const timeout = new Promise<never>((_, reject) => {
  setTimeout(() => reject(new Error("The embedded views haven't come")), REJECT_AFTER_MS);
});
const viewsLoaded = Promise.race([loadViews(), timeout]);
// If the page loads this script twice, from different addresses, keep the first views.
globalThis.EmbeddedViews ??= createViewsPlaceholder(viewsLoaded);
await viewsLoaded;
