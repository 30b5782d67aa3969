import type { Page } from "playwright";

/**
 * Smaller differences are ignored, because each version of a browser draws text and edges a little
 * differently.
 */
const MAX_DIFFERENCES = { px: 6, shades: 20, contrast: 110 };

type Box = readonly [left: number, top: number, width: number, height: number];

interface VisibleElement {
  readonly name: string;
  /** The visible part of the element. */
  readonly box: Box;
}

interface Look extends VisibleElement {
  /** The average colour: red, green and blue, from 0 to 255. */
  readonly color: readonly number[];
  /** Between the dark and the light parts, from 0 to 255. An icon that isn't drawn has 0. */
  readonly contrast: number;
}

/**
 * Lists each text, icon, image and part of a chart that looks different on the other page. The list has its
 * position, size and colour on both pages.
 */
export async function listDifferences(page: Page, other: Page): Promise<readonly string[]> {
  const [looks, others] = await Promise.all([readLooks(page), readLooks(other)]);
  return [...new Set([...looks.keys(), ...others.keys()])].flatMap((name) => {
    const [here, there] = [looks.get(name), others.get(name)];
    return looksAlike(here, there) ? [] : `${name}: ${describe(here)}, there ${describe(there)}`;
  });
}

function looksAlike(here: Look | undefined, there: Look | undefined): boolean {
  const isNear = (
    by: keyof typeof MAX_DIFFERENCES,
    ours: readonly number[],
    theirs: readonly number[],
  ) => ours.every((one, index) => Math.abs(one - (theirs[index] ?? 0)) <= MAX_DIFFERENCES[by]);
  if (!isNear("contrast", [here?.contrast ?? 0], [there?.contrast ?? 0])) return false;
  // With so little contrast, an element is hardly visible, so it may be missing on one of the pages.
  if (!here || !there) return true;
  return isNear("px", here.box, there.box) && isNear("shades", here.color, there.color);
}

function describe(look: Look | undefined): string {
  if (!look) return "nothing";
  const [left, top, width, height] = look.box;
  const color = look.color.map(Math.round);
  return `${width} × ${height} px at ${left}, ${top} in rgb(${color}) with a contrast of ${look.contrast}`;
}

async function readLooks(page: Page): Promise<ReadonlyMap<string, Look>> {
  const screenshot = `data:image/png;base64,${(await page.screenshot()).toString("base64")}`;
  const elements = await page.evaluate(listVisibleElements);
  const looks = await page.evaluate(measureLooks, { screenshot, elements });
  return new Map(looks.map((look) => [look.name, look]));
}

/** Runs in the page. Returns the visible elements that contain no other elements. */
async function listVisibleElements(): Promise<VisibleElement[]> {
  // If a dialog is open, only its contents are compared. The page behind it was compared before.
  const dialogs = [...document.querySelectorAll(":is(dialog[open], [role=dialog]):has(*)")];
  const leaves = [...(dialogs.at(-1) ?? document.body).querySelectorAll(":not(:has(*))")];
  // Older browsers don't report whether a part of a drawing is visible, so the whole drawing counts.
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
    // Without digits, because the text may contain the current time.
    const text = leaf.textContent?.replace(/\d/g, "").slice(0, 40);
    const kind = `${[leaf.localName, ...leaf.classList].join(".")} "${text}"`;
    const count = (counts.get(kind) ?? 0) + 1;
    counts.set(kind, count);
    return { name: `${kind} ${count}`, box: [left, top, width, height] };
  });
}

/** Runs in the page, because it needs a canvas. */
async function measureLooks(data: {
  screenshot: string;
  elements: VisibleElement[];
}): Promise<Look[]> {
  /** Includes what is around an element, to measure how much the element stands out. */
  const MARGIN_PX = 1;
  /**
   * This share of the darkest and of the lightest pixels is ignored, because they may belong to other
   * elements.
   */
  const STRAY = 0.03;
  const image = new Image();
  image.src = data.screenshot;
  await image.decode();
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [image.width, image.height];
  const context = canvas.getContext("2d", { willReadFrequently: true });
  context?.drawImage(image, 0, 0);
  return data.elements.flatMap((element) => {
    const [left, top, width, height] = element.box;
    const [x, y] = [left - MARGIN_PX, top - MARGIN_PX];
    const points = context?.getImageData(x, y, width + 2 * MARGIN_PX, height + 2 * MARGIN_PX);
    if (!points) return [];
    const shades = [0, 1, 2].map((part) => points.data.filter((_, index) => index % 4 === part));
    const color = shades.map((all) => all.reduce((sum, one) => sum + one, 0) / all.length);
    const green = shades[1]?.sort() ?? [];
    const stray = Math.floor(green.length * STRAY);
    const contrast = (green[green.length - 1 - stray] ?? 0) - (green[stray] ?? 0);
    return { ...element, color, contrast };
  });
}
