import { standInFor } from "./standIns.ts";

/*
 * The script that pages load. Browsers may cache it for days, so it contains no version. Instead, it asks the
 * server for the newest files.
 */

export interface Newest {
  readonly script: string;
  readonly styles: string;
  /** The scripts that are loaded when one of their views is first drawn. */
  readonly parts: readonly string[];
}

/** After this time, the loader no longer waits for files that the views can do without. */
const PATIENCE_MS = 10_000;

/** After this time, the import of this script fails. Views that load later are still shown. */
const GIVEN_UP_MS = 30_000;

/** A user who is still here after this time may leave the page open for days. */
const SETTLED_MS = 60_000;

/** The other files are in the same folder as this script. */
const addressOf = (name: string) => new URL(/* @vite-ignore */ name, import.meta.url).href;

async function findNewest(): Promise<Newest> {
  const address = addressOf("newest.json");
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    return await (await fetch(address, { cache: "no-cache", signal })).json();
  } catch {
    // If the server doesn't answer, use the list from the browser's cache.
    return (await fetch(address, { cache: "force-cache" })).json();
  }
}

function load(rel: "stylesheet" | "modulepreload", href: string): Promise<unknown> {
  const link = Object.assign(document.createElement("link"), { rel, href });
  const ended = new Promise((resolve) => {
    link.onload = resolve;
    // Show the views even without their styles.
    link.onerror = resolve;
    setTimeout(resolve, PATIENCE_MS);
  });
  document.head.append(link);
  return ended;
}

/**
 * Loads all parts ahead of time. After an update, the server may no longer have the parts of this version,
 * and a reload would cost the user unsaved work.
 */
async function loadParts(parts: readonly string[]): Promise<void> {
  try {
    for (const address of parts.map(addressOf)) {
      // Check first that the file is available: some browsers never repeat a failed import.
      const file = await fetch(address);
      if (!file.ok) return;
      await file.blob();
      await import(/* @vite-ignore */ address);
    }
  } catch {
    // Each part is requested again when it is needed.
  }
}

async function loadViews(): Promise<typeof EmbeddedViews> {
  const { script, styles, parts } = await findNewest();
  void load("modulepreload", addressOf(script));
  await load("stylesheet", addressOf(styles));
  await import(/* @vite-ignore */ addressOf(script));
  setTimeout(() => void loadParts(parts), SETTLED_MS);
  return EmbeddedViews;
}

const tooLate = new Promise<never>((_, reject) => {
  setTimeout(() => reject(new Error("The embedded views haven't come")), GIVEN_UP_MS);
});
const coming = Promise.race([loadViews(), tooLate]);
// The page may load this script twice, from different addresses.
globalThis.EmbeddedViews ??= standInFor(coming);
await coming;
