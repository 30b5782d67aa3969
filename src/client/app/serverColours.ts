import { contrastOf, parseColor, type Rgb } from "../../shared/charts/colors.ts";

const WHITE: Rgb = { red: 255, green: 255, blue: 255 };
const BLACK: Rgb = { red: 0, green: 0, blue: 0 };
/** Users who prefer more contrast get it with a server's colours, too. */
const HIGH_CONTRAST_RULES = `@media (prefers-contrast: more) {
  :root, .modal, .primary-section {
    --color-text-faint: var(--color-text-soft);
    --color-outline: var(--color-text-soft);
    --color-line: var(--color-outline);
  }
}`;
/** The contrast that a text needs at least (WCAG AA). */
const MIN_CONTRAST = 4.5;
/** `makeReadable` mixes two colours in these proportions, and returns the first readable result. */
const SHARES = [0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9];

/**
 * Applies a server's style sheet to the client, and returns a function that removes it. Such a sheet has
 * rules for a few class names, but for none of the client's controls. Therefore, this reads the colours that
 * the sheet gives to these classes, and calculates the colours of all controls from them.
 */
export function applyServerStyles(css: string): () => void {
  // Some rules of the server only apply inside this class.
  document.body.classList.toggle("apple", /Mac|iPhone|iPad/.test(navigator.userAgent));
  const theme = document.createElement("style");
  theme.id = "externalStyleSheet";
  theme.textContent = css;
  const colours = document.createElement("style");
  document.head.append(theme, colours);
  colours.textContent = writeColourRules();
  // In a high-contrast mode, the colours of the user's device take precedence.
  theme.media = colours.media = "(forced-colors: none)";
  updateThemeColour();
  return () => {
    theme.remove();
    colours.remove();
    updateThemeColour();
  };
}

/** Returns the CSS that colours the next start of the client, until the server's style sheet has loaded. */
export function describeStartColours(): string {
  const design = getComputedStyle(document.documentElement);
  const accent = design.getPropertyValue("--color-accent");
  return `--start-ground: ${design.backgroundColor}; --start-accent: ${accent}`;
}

/** Sets the colour in which phones draw the bars around the page. */
function updateThemeColour(): void {
  const { backgroundColor } = getComputedStyle(document.documentElement);
  document.querySelector("meta[name=theme-color]")?.setAttribute("content", backgroundColor);
}

/**
 * Returns rules that follow those of the server, which may set the colour of a text but not of its
 * background.
 */
function writeColourRules(): string {
  const page = readServerColours("primary-background-color", "primary-font-color");
  const surface = page.ground ?? WHITE;
  const button = readServerColours("secondary-background-color", "secondary-font-color", surface);
  const section = readServerColours("primary-section", "primary-section", surface);
  // This class is only used in widgets, which are white.
  const header = readServerColours("primary-header");
  const message = readServerColours(
    "primary-background-color",
    "primary-alternate-font-color",
  ).text;

  const accent = button.ground ?? readDesignColour("accent");
  const side = { ground: section.ground ?? surface, text: section.text ?? page.text };
  // An accent colour that is too light for white widgets is replaced with another of the server's colours,
  // because it would get muddy if it were darkened.
  const inks = [accent, header.ground, surface, side.ground];
  const ink = inks.find((colour) => colour && isReadable(colour, sunkenColourOf(WHITE))) ?? accent;
  const isPageNamed = page.ground ?? page.text;
  const isSideNamed = isPageNamed ?? section.ground ?? section.text;
  return [
    // `.modal`: a dialog may be inside a widget's white `.paper`, but has the colours of the page.
    writeRule(":root, .modal", {
      ...(isPageNamed && deriveSurfaceColours(surface, page.text)),
      ...deriveAccentColours(surface, accent),
    }),
    writeRule(".primary-section", {
      ...(isSideNamed && deriveSurfaceColours(side.ground, side.text)),
      ...deriveAccentColours(side.ground, accent),
    }),
    HIGH_CONTRAST_RULES,
    writeRule(".paper", deriveAccentColours(WHITE, ink)),
    writeOpaqueRule(".primary-background-color", page),
    writeOpaqueRule(".primary-section", section),
    writeTextRule(".primary-section", side),
    writeTextRule(".primary-alternate-font-color", { ground: surface, text: message ?? page.text }),
    writeTextRule(".secondary-font-color", button),
    writeTextRule(".primary-header", header),
    // These texts keep the client's own colours. They suit each background, and are calculated from the
    // server's colours.
    writeTextRule(".primary-font-color, .orvane-dialog-title"),
    // The server's colour overrides the one that the button gets under the mouse, so darken the button
    // instead.
    "@media (hover: hover) { .button-primary:hover:enabled { filter: brightness(0.93); } }",
  ].join("\n");
}

/**
 * Sets the colour of a text, even if the server has a more specific rule. If the server sets no background,
 * the text gets the client's own colour, because the server's could be invisible.
 */
function writeTextRule(
  selector: string,
  { ground, text }: Partial<ReturnType<typeof readServerColours>> = {},
) {
  const color = ground ? toCssColour(chooseTextColour(text, ground)) : "revert-layer";
  return `${selector} { color: ${color} !important; }`;
}

/**
 * Replaces a translucent background. Dialogs and panels with this class open over other content, which must
 * not show through.
 */
function writeOpaqueRule(
  selector: string,
  { ground, isSheer }: ReturnType<typeof readServerColours>,
): string {
  if (!ground || !isSheer) return "";
  return `${selector} { background-color: ${toCssColour(ground)} !important; }`;
}

function deriveSurfaceColours(surface: Rgb, wantedText: Rgb | undefined) {
  const sunken = sunkenColourOf(surface);
  const text = chooseTextColour(wantedText, sunken);
  const danger = makeReadable(readDesignColour("danger"), sunken);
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
    "--color-good": makeReadable(readDesignColour("good"), sunken),
    "--color-between": makeReadable(readDesignColour("between"), sunken),
    "--color-danger": danger,
    "--color-danger-strong": danger,
    "--color-danger-wash": mix(surface, danger, 0.08),
  };
}

function deriveAccentColours(surface: Rgb, wanted: Rgb) {
  const accent = makeReadable(wanted, sunkenColourOf(surface));
  const wash = mix(surface, wanted, 0.14);
  return {
    "--color-accent": accent,
    "--color-accent-strong": makeReadable(accent, wash),
    "--color-accent-wash": wash,
    "--color-on-accent": chooseTextColour(WHITE, accent),
  };
}

/** Returns the background of fields and quiet buttons. Text is hardest to read on it. */
function sunkenColourOf(surface: Rgb): Rgb {
  return mix(surface, isDark(surface) ? WHITE : BLACK, 0.08);
}

/**
 * Returns the colours that the server's style sheet gives to these classes. Colours that it doesn't set are
 * undefined.
 */
function readServerColours(groundClass: string, textClass = groundClass, below = WHITE) {
  const around = document.createElement("div");
  around.hidden = true;
  around.style.color = "transparent";
  const probe = document.createElement("div");
  around.append(probe);
  document.body.append(around);
  probe.className = groundClass;
  const { backgroundColor, backgroundImage } = getComputedStyle(probe);
  const colour = blendOver(backgroundColor, below);
  // A gradient covers the background colour, as far as it isn't transparent. Its first colour counts.
  const gradient = /rgba?\([^)]+\)/.exec(backgroundImage)?.[0];
  const ground = (gradient && blendOver(gradient, colour ?? below)) || colour;
  probe.className = textClass;
  const text = blendOver(getComputedStyle(probe).color, ground ?? below);
  around.remove();
  return { ground, text, isSheer: opacityOf(backgroundColor) < 1 };
}

/** Returns a colour of the client's own design: `"accent"` is the colour in `--color-accent`. */
function readDesignColour(name: string): Rgb {
  const value = getComputedStyle(document.documentElement).getPropertyValue(`--color-${name}`);
  return parseColor(value.trim()) ?? BLACK;
}

/** Returns how a colour looks on top of another. Undefined if it is completely transparent. */
function blendOver(color: string, below: Rgb): Rgb | undefined {
  const [rgb, opacity] = [parseColor(color), opacityOf(color)];
  return rgb && opacity > 0 ? mix(below, rgb, opacity) : undefined;
}

function opacityOf(color: string): number {
  return Number(/^rgba\(.*[,/]\s*([\d.]+)\)$/.exec(color)?.[1] ?? 1);
}

/** Returns the wanted colour for a text, or another one if that is unreadable on this background. */
function chooseTextColour(wanted: Rgb | undefined, on: Rgb): Rgb {
  const colours = [wanted, readDesignColour("text"), WHITE];
  return colours.find((colour) => colour && isReadable(colour, on)) ?? BLACK;
}

/**
 * Returns the most similar colour that is readable on this background. On a dark one, it first gets more
 * vivid, and only then paler.
 */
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
  return contrastOf(colour, on) >= MIN_CONTRAST;
}

function isDark(colour: Rgb): boolean {
  return contrastOf(colour, WHITE) > contrastOf(colour, BLACK);
}

function mix(from: Rgb, to: Rgb, share: number): Rgb {
  const between = (part: keyof Rgb) => Math.round(from[part] + (to[part] - from[part]) * share);
  return { red: between("red"), green: between("green"), blue: between("blue") };
}

function writeRule(
  selector: string,
  properties: { readonly [name: string]: Rgb | string },
): string {
  const lines = Object.entries(properties).map(
    ([name, value]) => `${name}: ${typeof value === "string" ? value : toCssColour(value)};`,
  );
  return `${selector} { ${lines.join(" ")} }`;
}

function toCssColour({ red, green, blue }: Rgb): string {
  return `rgb(${red} ${green} ${blue})`;
}
