import { standInFor } from "./standIns.ts";

/*
 * What pages load. Browsers may keep it for days, so it knows nothing of any version: it asks which
 * files are the newest.
 */

export interface Newest {
  readonly script: string;
  readonly styles: string;
  /** The scripts that come when something of theirs is first drawn. */
  readonly parts: readonly string[];
}

/** A line may stall: longer than this, nothing waits that the views can do without. */
const PATIENCE_MS = 10_000;

/** Then the page hears that there are no views. They are drawn all the same, should they come later. */
const GIVEN_UP_MS = 30_000;

/** Who is still there then may stay for days. */
const SETTLED_MS = 60_000;

/** The files lie beside this one. */
const addressOf = (name: string) => new URL(/* @vite-ignore */ name, import.meta.url).href;

async function findNewest(): Promise<Newest> {
  const address = addressOf("newest.json");
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    return await (await fetch(address, { cache: "no-cache", signal })).json();
  } catch {
    // What the browser has from last time is better than nothing.
    return (await fetch(address, { cache: "force-cache" })).json();
  }
}

function load(rel: "stylesheet" | "modulepreload", href: string): Promise<unknown> {
  const link = Object.assign(document.createElement("link"), { rel, href });
  const ended = new Promise((resolve) => {
    link.onload = resolve;
    // Views without their looks are better than none.
    link.onerror = resolve;
    setTimeout(resolve, PATIENCE_MS);
  });
  document.head.append(link);
  return ended;
}

/** The host may have only newer ones when they are wanted, and the user amid work that a reload would cost. */
async function loadParts(parts: readonly string[]): Promise<void> {
  try {
    for (const address of parts.map(addressOf)) {
      // What has failed as a module, some browsers never ask for again.
      const file = await fetch(address);
      if (!file.ok) return;
      await file.blob();
      await import(/* @vite-ignore */ address);
    }
  } catch {
    // Each is asked for again when it is wanted.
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
// A page may load this twice, under addresses of its own.
globalThis.EmbeddedViews ??= standInFor(coming);
await coming;
