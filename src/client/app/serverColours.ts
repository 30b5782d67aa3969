import { contrastOf, type Rgb, readColor } from "../../shared/charts/colors.ts";

const WHITE: Rgb = { red: 255, green: 255, blue: 255 };
const BLACK: Rgb = { red: 0, green: 0, blue: 0 };
/** Who asks for more contrast gets it as in the client's own colours. */
const STRONGER = `@media (prefers-contrast: more) {
  :root, .modal, .primary-section {
    --color-text-faint: var(--color-text-soft);
    --color-outline: var(--color-text-soft);
    --color-line: var(--color-outline);
  }
}`;
/** What text needs at least to be read on what lies behind it. */
const READABLE = 4.5;
/** Steps from one colour to the next, fine enough for the eye. */
const SHARES = [0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9];

/**
 * Recolours the client with a server's style sheet, until the returned function is called. Such sheets
 * know a few class names and none of the client's controls. So the sheet is asked what it makes of these
 * names, and all controls take their colours from that.
 */
export function applyServerStyles(css: string): () => void {
  // Some rules are for these devices alone.
  document.body.classList.toggle("apple", /Mac|iPhone|iPad/.test(navigator.userAgent));
  const theme = document.createElement("style");
  theme.id = "externalStyleSheet";
  theme.textContent = css;
  const colours = document.createElement("style");
  document.head.append(theme, colours);
  colours.textContent = describeColours();
  // Colours that the user has set for the whole device come first.
  theme.media = colours.media = "(forced-colors: none)";
  colourBrowser();
  return () => {
    theme.remove();
    colours.remove();
    colourBrowser();
  };
}

/** In which colours the page begins the next time, before the server's styles have come. */
export function describeStart(): string {
  const design = getComputedStyle(document.documentElement);
  const accent = design.getPropertyValue("--color-accent");
  return `--start-ground: ${design.backgroundColor}; --start-accent: ${accent}`;
}

/** Phones draw the bars around the page in its colour. */
function colourBrowser(): void {
  const { backgroundColor } = getComputedStyle(document.documentElement);
  document.querySelector("meta[name=theme-color]")?.setAttribute("content", backgroundColor);
}

/** Comes after the server's own rules, which may be about a text without the ground that it needs. */
function describeColours(): string {
  const page = ask("primary-background-color", "primary-font-color");
  const surface = page.ground ?? WHITE;
  const button = ask("secondary-background-color", "secondary-font-color", surface);
  const section = ask("primary-section", "primary-section", surface);
  // It lies on paper.
  const header = ask("primary-header");
  const message = ask("primary-background-color", "primary-alternate-font-color").text;

  const accent = button.ground ?? own("accent");
  const side = { ground: section.ground ?? surface, text: section.text ?? page.text };
  // Some accents would turn to mud on paper: there, another of the server's colours serves better.
  const inks = [accent, header.ground, surface, side.ground];
  const ink = inks.find((colour) => colour && isReadable(colour, sink(WHITE))) ?? accent;
  const isPageNamed = page.ground ?? page.text;
  const isSideNamed = isPageNamed ?? section.ground ?? section.text;
  return [
    // What opens over a widget does not lie on the widget's paper.
    write(":root, .modal", {
      ...(isPageNamed && describeGround(surface, page.text)),
      ...describeAccent(surface, accent),
    }),
    write(".primary-section", {
      ...(isSideNamed && describeGround(side.ground, side.text)),
      ...describeAccent(side.ground, accent),
    }),
    STRONGER,
    write(".paper", describeAccent(WHITE, ink)),
    makeOpaque(".primary-background-color", page),
    makeOpaque(".primary-section", section),
    writeText(".primary-section", side),
    writeText(".primary-alternate-font-color", { ground: surface, text: message ?? page.text }),
    writeText(".secondary-font-color", button),
    writeText(".primary-header", header),
    // The client's own colours suit each place where these stand, and follow the server's by now.
    writeText(".primary-font-color, .orvane-dialog-title"),
    // The server's colour lies over the one by which these answer a mouse.
    "@media (hover: hover) { .button-primary:hover:enabled { filter: brightness(0.93); } }",
  ].join("\n");
}

/** However exactly the server names them. Without a ground of its own, its text might vanish there. */
function writeText(selector: string, { ground, text }: Partial<ReturnType<typeof ask>> = {}) {
  const color = ground ? writeColour(chooseText(text, ground)) : "revert-layer";
  return `${selector} { color: ${color} !important; }`;
}

/** Dialogs and panels open over others, which are not to show through. */
function makeOpaque(selector: string, { ground, isSheer }: ReturnType<typeof ask>): string {
  if (!ground || !isSheer) return "";
  return `${selector} { background-color: ${writeColour(ground)} !important; }`;
}

function describeGround(surface: Rgb, wantedText: Rgb | undefined) {
  const sunken = sink(surface);
  const text = chooseText(wantedText, sunken);
  const danger = makeReadable(own("danger"), sunken);
  return {
    "color-scheme": isDark(surface) ? "only dark" : "only light",
    "--color-text": text,
    "--color-text-soft": makeReadable(mix(text, surface, 0.25), sunken),
    "--color-text-faint": makeReadable(mix(text, surface, 0.35), sunken),
    "--color-page": mix(surface, BLACK, isDark(surface) ? 0.25 : 0.035),
    "--color-surface": surface,
    "--color-sunken": sunken,
    "--color-sunken-strong": mix(surface, text, 0.16),
    "--color-line": mix(surface, text, 0.16),
    "--color-outline": mix(surface, text, 0.55),
    "--color-good": makeReadable(own("good"), sunken),
    "--color-between": makeReadable(own("between"), sunken),
    "--color-danger": danger,
    "--color-danger-strong": danger,
    "--color-danger-wash": mix(surface, danger, 0.08),
  };
}

function describeAccent(surface: Rgb, wanted: Rgb) {
  const accent = makeReadable(wanted, sink(surface));
  const wash = mix(surface, wanted, 0.14);
  return {
    "--color-accent": accent,
    "--color-accent-strong": makeReadable(accent, wash),
    "--color-accent-wash": wash,
    "--color-on-accent": chooseText(WHITE, accent),
  };
}

/** The ground of fields and quiet buttons, on which text is hardest to read. */
function sink(surface: Rgb): Rgb {
  return mix(surface, isDark(surface) ? WHITE : BLACK, 0.08);
}

/** What the server's sheet makes of these classes, on this ground. What it leaves out is undefined. */
function ask(groundClass: string, textClass = groundClass, below = WHITE) {
  const around = document.createElement("div");
  around.hidden = true;
  around.style.color = "transparent";
  const probe = document.createElement("div");
  around.append(probe);
  document.body.append(around);
  probe.className = groundClass;
  const { backgroundColor, backgroundImage } = getComputedStyle(probe);
  const colour = lay(backgroundColor, below);
  // A gradient hides the colour, as far as one can't see through it.
  const gradient = /rgba?\([^)]+\)/.exec(backgroundImage)?.[0];
  const ground = (gradient && lay(gradient, colour ?? below)) || colour;
  probe.className = textClass;
  const text = lay(getComputedStyle(probe).color, ground ?? below);
  around.remove();
  return { ground, text, isSheer: opacityOf(backgroundColor) < 1 };
}

/** A colour of the client's own look. */
function own(name: string): Rgb {
  const value = getComputedStyle(document.documentElement).getPropertyValue(`--color-${name}`);
  return readColor(value.trim()) ?? BLACK;
}

/** How a computed colour looks over another one. One that can't be seen is none. */
function lay(color: string, below: Rgb): Rgb | undefined {
  const [rgb, opacity] = [readColor(color), opacityOf(color)];
  return rgb && opacity > 0 ? mix(below, rgb, opacity) : undefined;
}

function opacityOf(color: string): number {
  return Number(/^rgba\(.*[,/]\s*([\d.]+)\)$/.exec(color)?.[1] ?? 1);
}

/** The wanted colour for a text, unless it can't be read there. */
function chooseText(wanted: Rgb | undefined, on: Rgb): Rgb {
  const colours = [wanted, own("text"), WHITE];
  return colours.find((colour) => colour && isReadable(colour, on)) ?? BLACK;
}

/** The nearest colour to this one that can be read there. It gets as vivid as it can before it fades. */
function makeReadable(colour: Rgb, on: Rgb): Rgb {
  const { red, green, blue } = colour;
  const vivid = mix(BLACK, colour, 255 / Math.max(red, green, blue, 1));
  const way = isDark(on) ? [colour, vivid, WHITE] : [colour, BLACK];
  const steps = way.flatMap((from, index) =>
    SHARES.map((share) => mix(from, way[index + 1] ?? from, share)),
  );
  return steps.find((step) => isReadable(step, on)) ?? BLACK;
}

function isReadable(colour: Rgb, on: Rgb): boolean {
  return contrastOf(colour, on) >= READABLE;
}

function isDark(colour: Rgb): boolean {
  return contrastOf(colour, WHITE) > contrastOf(colour, BLACK);
}

function mix(from: Rgb, to: Rgb, share: number): Rgb {
  const between = (part: keyof Rgb) => Math.round(from[part] + (to[part] - from[part]) * share);
  return { red: between("red"), green: between("green"), blue: between("blue") };
}

function write(selector: string, properties: { readonly [name: string]: Rgb | string }): string {
  const lines = Object.entries(properties).map(
    ([name, value]) => `${name}: ${typeof value === "string" ? value : writeColour(value)};`,
  );
  return `${selector} { ${lines.join(" ")} }`;
}

function writeColour({ red, green, blue }: Rgb): string {
  return `rgb(${red} ${green} ${blue})`;
}
