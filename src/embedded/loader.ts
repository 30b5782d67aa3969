/*
 * What pages load. Browsers may keep it for days, so it knows nothing of any version: it asks which
 * files are the newest.
 */

export interface Newest {
  readonly script: string;
  readonly styles: string;
}

const find = (name: string) => new URL(/* @vite-ignore */ name, import.meta.url).href;

function load(rel: "stylesheet" | "modulepreload", href: string): Promise<unknown> {
  const link = Object.assign(document.createElement("link"), { rel, href });
  const ended = new Promise((resolve) => {
    link.onload = resolve;
    // Views without their looks are better than none.
    link.onerror = resolve;
  });
  document.head.append(link);
  return ended;
}

const answer = await fetch(find("newest.json"), { cache: "no-cache" });
const { script, styles }: Newest = await answer.json();
void load("modulepreload", find(script));
await load("stylesheet", find(styles));
await import(/* @vite-ignore */ find(script));
