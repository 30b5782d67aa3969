import type { Page } from "playwright";

/** How little people notice: versions of a browser draw texts a little wider, and edges a little softer. */
const UNNOTICED = { px: 6, shades: 20, contrast: 110 };

type Box = readonly [left: number, top: number, width: number, height: number];

interface Thing {
  readonly name: string;
  /** What can be seen of it. */
  readonly box: Box;
}

interface Look extends Thing {
  /** On the whole: red, green and blue, of 255 shades each. */
  readonly colour: readonly number[];
  /** Between its dark and its light parts. An icon that isn't drawn has none. */
  readonly contrast: number;
}

/**
 * Names each text, icon, picture and part of a chart that people see otherwise on another page: elsewhere,
 * larger or smaller, in another colour, or not at all.
 */
export async function listDifferences(page: Page, other: Page): Promise<readonly string[]> {
  const [looks, others] = await Promise.all([readLooks(page), readLooks(other)]);
  return [...new Set([...looks.keys(), ...others.keys()])].flatMap((name) => {
    const [here, there] = [looks.get(name), others.get(name)];
    return isAlike(here, there) ? [] : `${name}: ${describe(here)}, there ${describe(there)}`;
  });
}

function isAlike(here: Look | undefined, there: Look | undefined): boolean {
  const isNear = (by: keyof typeof UNNOTICED, ours: readonly number[], theirs: readonly number[]) =>
    ours.every((one, index) => Math.abs(one - (theirs[index] ?? 0)) <= UNNOTICED[by]);
  if (!isNear("contrast", [here?.contrast ?? 0], [there?.contrast ?? 0])) return false;
  // What is missing and hardly stood out, nobody misses.
  if (!here || !there) return true;
  return isNear("px", here.box, there.box) && isNear("shades", here.colour, there.colour);
}

function describe(look: Look | undefined): string {
  if (!look) return "nothing";
  const [left, top, width, height] = look.box;
  const colour = look.colour.map(Math.round);
  return `${width} × ${height} px at ${left}, ${top} in rgb(${colour}) with a contrast of ${look.contrast}`;
}

async function readLooks(page: Page): Promise<ReadonlyMap<string, Look>> {
  const picture = `data:image/png;base64,${(await page.screenshot()).toString("base64")}`;
  const things = await page.evaluate(listThings);
  const looks = await page.evaluate(readColours, { picture, things });
  return new Map(looks.map((look) => [look.name, look]));
}

/** Runs in the page. Lists what is on the screen and has nothing but text in it. */
async function listThings(): Promise<Thing[]> {
  // What lies behind a dialog was there before.
  const dialogs = [...document.querySelectorAll(":is(dialog[open], [role=dialog]):has(*)")];
  const leaves = [...(dialogs.at(-1) ?? document.body).querySelectorAll(":not(:has(*))")];
  // Of the parts of a drawing, older browsers don't tell whether they can be seen.
  const wholeOf = (leaf: Element) => leaf.closest("svg:not(svg svg)") ?? leaf;
  const entries = await new Promise<IntersectionObserverEntry[]>((resolve) => {
    const observer = new IntersectionObserver((found) => {
      observer.disconnect();
      resolve(found);
    });
    for (const leaf of leaves) observer.observe(wholeOf(leaf));
  });
  const seen = new Map(entries.map(({ target, intersectionRect }) => [target, intersectionRect]));
  const counts = new Map<string, number>();
  return leaves.flatMap((leaf) => {
    const [whole, part] = [leaf.getBoundingClientRect(), seen.get(wholeOf(leaf))];
    if (!part || getComputedStyle(leaf).visibility !== "visible") return [];
    const left = Math.floor(Math.max(whole.left, part.left));
    const top = Math.floor(Math.max(whole.top, part.top));
    const width = Math.ceil(Math.min(whole.right, part.right)) - left;
    const height = Math.ceil(Math.min(whole.bottom, part.bottom)) - top;
    if (width <= 0 || height <= 0) return [];
    // By now, the time may be another.
    const text = leaf.textContent?.replace(/\d/g, "").slice(0, 40);
    const kind = `${[leaf.localName, ...leaf.classList].join(".")} "${text}"`;
    const count = (counts.get(kind) ?? 0) + 1;
    counts.set(kind, count);
    return { name: `${kind} ${count}`, box: [left, top, width, height] };
  });
}

/** Runs in the page, as that has a canvas. */
async function readColours(given: { picture: string; things: Thing[] }): Promise<Look[]> {
  /** Shows how a thing stands out from what is around it. */
  const MARGIN_PX = 1;
  /** The share of points that may belong to what is beside a thing. */
  const STRAY = 0.03;
  const image = new Image();
  image.src = given.picture;
  await image.decode();
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [image.width, image.height];
  const context = canvas.getContext("2d", { willReadFrequently: true });
  context?.drawImage(image, 0, 0);
  return given.things.flatMap((thing) => {
    const [left, top, width, height] = thing.box;
    const [x, y] = [left - MARGIN_PX, top - MARGIN_PX];
    const points = context?.getImageData(x, y, width + 2 * MARGIN_PX, height + 2 * MARGIN_PX);
    if (!points) return [];
    const shades = [0, 1, 2].map((part) => points.data.filter((_, index) => index % 4 === part));
    const colour = shades.map((all) => all.reduce((sum, one) => sum + one, 0) / all.length);
    const green = shades[1]?.sort() ?? [];
    const stray = Math.floor(green.length * STRAY);
    const contrast = (green[green.length - 1 - stray] ?? 0) - (green[stray] ?? 0);
    return { ...thing, colour, contrast };
  });
}
