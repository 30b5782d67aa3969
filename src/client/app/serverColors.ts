import { contrastRatio, parseColor, type Rgb } from "../../shared/charts/colors.ts";

const WHITE: Rgb = { red: 255, green: 255, blue: 255 };
const BLACK: Rgb = { red: 0, green: 0, blue: 0 };
/** Users who prefer more contrast get it even if the server sets the colours. */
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
const MIX_SHARES = [0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9];

/**
 * Applies a server's style sheet to the client, and returns a function that removes it. Such a sheet has
 * rules for a few class names, but for none of the client's controls. Therefore, this reads the colours that
 * the sheet gives to these classes, and calculates the colours of all controls from them.
 */
export function applyServerStyles(css: string): () => void {
  // Some rules in server style sheets only apply inside this class.
  document.body.classList.toggle("apple", /Mac|iPhone|iPad/.test(navigator.userAgent));
  const theme = document.createElement("style");
  theme.id = "externalStyleSheet";
  theme.textContent = css;
  const colours = document.createElement("style");
  document.head.append(theme, colours);
  colours.textContent = buildColorRules();
  // In a high-contrast mode, the colours of the user's device take precedence.
  theme.media = colours.media = "(forced-colors: none)";
  updateThemeColorTag();
  return () => {
    theme.remove();
    colours.remove();
    updateThemeColorTag();
  };
}

/** Returns the CSS that colours the next start of the client, until the server's style sheet has loaded. */
export function getStartColorStyle(): string {
  const design = getComputedStyle(document.documentElement);
  const accent = design.getPropertyValue("--color-accent");
  return `--start-ground: ${design.backgroundColor}; --start-accent: ${accent}`;
}

/** Sets the colour in which phones draw the bars around the page. */
function updateThemeColorTag(): void {
  const { backgroundColor } = getComputedStyle(document.documentElement);
  document.querySelector("meta[name=theme-color]")?.setAttribute("content", backgroundColor);
}

/**
 * Returns rules that come after the server's and correct its colours. For example, a server may set the
 * colour of a text, but not of its background.
 */
function buildColorRules(): string {
  const page = readServerColors("primary-background-color", "primary-font-color");
  const surface = page.ground ?? WHITE;
  const button = readServerColors("secondary-background-color", "secondary-font-color", surface);
  const section = readServerColors("primary-section", "primary-section", surface);
  // Headers with this class are only in widgets, which are white. So don't pass another `backdrop`.
  const header = readServerColors("primary-header");
  const message = readServerColors("primary-background-color", "primary-alternate-font-color").text;

  const accent = button.ground ?? readDesignColor("accent");
  const side = { ground: section.ground ?? surface, text: section.text ?? page.text };
  // The accent colour is also used on white widgets. If it is too light there, use another colour of the
  // server. A darkened one would look muddy.
  const accentCandidates = [accent, header.ground, surface, side.ground];
  const paperAccent =
    accentCandidates.find((colour) => colour && isReadable(colour, deriveSunkenColor(WHITE))) ??
    accent;
  const pageColor = page.ground ?? page.text;
  const sectionColor = pageColor ?? section.ground ?? section.text;
  return [
    // `.modal`: a dialog may be inside a widget's white `.paper`, but has the colours of the page.
    buildRule(":root, .modal", {
      ...(pageColor && deriveSurfaceColors(surface, page.text)),
      ...deriveAccentColors(surface, accent),
    }),
    buildRule(".primary-section", {
      ...(sectionColor && deriveSurfaceColors(side.ground, side.text)),
      ...deriveAccentColors(side.ground, accent),
    }),
    HIGH_CONTRAST_RULES,
    buildRule(".paper", deriveAccentColors(WHITE, paperAccent)),
    buildOpaqueBackgroundRule(".primary-background-color", page),
    buildOpaqueBackgroundRule(".primary-section", section),
    buildTextColorRule(".primary-section", side),
    buildTextColorRule(".primary-alternate-font-color", {
      ground: surface,
      text: message ?? page.text,
    }),
    buildTextColorRule(".secondary-font-color", button),
    buildTextColorRule(".primary-header", header),
    // These texts get the client's colours, which are calculated from the server's and are readable on each
    // background.
    buildTextColorRule(".primary-font-color, .orvane-dialog-title"),
    // While the mouse is over a button, the server's colour overrides the client's. Darken the button
    // instead.
    "@media (hover: hover) { .button-primary:hover:enabled { filter: brightness(0.93); } }",
  ].join("\n");
}

/**
 * Sets the colour of a text, even if the server has a more specific rule. If the server sets no background,
 * the text gets the client's own colour, because the server's could be invisible.
 */
function buildTextColorRule(
  selector: string,
  { ground, text }: Partial<ReturnType<typeof readServerColors>> = {},
) {
  const color = ground ? toCssColor(chooseTextColor(text, ground)) : "revert-layer";
  return `${selector} { color: ${color} !important; }`;
}

/**
 * Replaces a translucent background. Dialogs and panels with this class open over other content, which must
 * not show through.
 */
function buildOpaqueBackgroundRule(
  selector: string,
  { ground, isSheer }: ReturnType<typeof readServerColors>,
): string {
  if (!ground || !isSheer) return "";
  return `${selector} { background-color: ${toCssColor(ground)} !important; }`;
}

function deriveSurfaceColors(surface: Rgb, preferredText: Rgb | undefined) {
  const sunken = deriveSunkenColor(surface);
  const text = chooseTextColor(preferredText, sunken);
  const danger = makeReadable(readDesignColor("danger"), sunken);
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
    "--color-good": makeReadable(readDesignColor("good"), sunken),
    "--color-between": makeReadable(readDesignColor("between"), sunken),
    "--color-danger": danger,
    "--color-danger-strong": danger,
    "--color-danger-wash": mix(surface, danger, 0.08),
  };
}

function deriveAccentColors(surface: Rgb, preferredAccent: Rgb) {
  const accent = makeReadable(preferredAccent, deriveSunkenColor(surface));
  const wash = mix(surface, preferredAccent, 0.14);
  return {
    "--color-accent": accent,
    "--color-accent-strong": makeReadable(accent, wash),
    "--color-accent-wash": wash,
    "--color-on-accent": chooseTextColor(WHITE, accent),
  };
}

/**
 * Returns the background colour of input fields and secondary buttons: a bit darker than the surface around
 * them or, in a dark design, a bit lighter.
 */
function deriveSunkenColor(surface: Rgb): Rgb {
  return mix(surface, isDark(surface) ? WHITE : BLACK, 0.08);
}

/**
 * Returns the colours that the server's style sheet gives to these classes. Colours that it doesn't set are
 * undefined.
 */
function readServerColors(groundClass: string, textClass = groundClass, backdrop = WHITE) {
  const container = document.createElement("div");
  container.hidden = true;
  container.style.color = "transparent";
  const probe = document.createElement("div");
  container.append(probe);
  document.body.append(container);
  probe.className = groundClass;
  const { backgroundColor, backgroundImage } = getComputedStyle(probe);
  const colour = blendOver(backgroundColor, backdrop);
  // If the background is a gradient, use its first colour. Where that is translucent, the background colour
  // shows through.
  const gradient = /rgba?\([^)]+\)/.exec(backgroundImage)?.[0];
  const ground = (gradient && blendOver(gradient, colour ?? backdrop)) || colour;
  probe.className = textClass;
  const text = blendOver(getComputedStyle(probe).color, ground ?? backdrop);
  container.remove();
  return { ground, text, isSheer: opacityOf(backgroundColor) < 1 };
}

/** Returns a colour of the client's own design: `"accent"` is the colour in `--color-accent`. */
function readDesignColor(name: string): Rgb {
  const value = getComputedStyle(document.documentElement).getPropertyValue(`--color-${name}`);
  return parseColor(value.trim()) ?? BLACK;
}

/** Returns how a colour looks on top of another. Undefined if it is completely transparent. */
function blendOver(color: string, backdrop: Rgb): Rgb | undefined {
  const [rgb, opacity] = [parseColor(color), opacityOf(color)];
  return rgb && opacity > 0 ? mix(backdrop, rgb, opacity) : undefined;
}

function opacityOf(color: string): number {
  return Number(/^rgba\(.*[,/]\s*([\d.]+)\)$/.exec(color)?.[1] ?? 1);
}

/** Returns the wanted colour for a text, or another one if that is unreadable on this background. */
function chooseTextColor(preferred: Rgb | undefined, background: Rgb): Rgb {
  const colours = [preferred, readDesignColor("text"), WHITE];
  return colours.find((colour) => colour && isReadable(colour, background)) ?? BLACK;
}

/**
 * Returns the most similar colour that is readable on this background. On a dark one, it first gets more
 * vivid, and only then paler.
 */
function makeReadable(colour: Rgb, background: Rgb): Rgb {
  const { red, green, blue } = colour;
  const vivid = mix(BLACK, colour, 255 / Math.max(red, green, blue, 1));
  const stops = isDark(background) ? [colour, vivid, WHITE] : [colour, BLACK];
  const steps = stops.flatMap((from, index) =>
    MIX_SHARES.map((share) => mix(from, stops[index + 1] ?? from, share)),
  );
  return steps.find((step) => isReadable(step, background)) ?? BLACK;
}

function isReadable(colour: Rgb, background: Rgb): boolean {
  return contrastRatio(colour, background) >= MIN_CONTRAST;
}

function isDark(colour: Rgb): boolean {
  return contrastRatio(colour, WHITE) > contrastRatio(colour, BLACK);
}

function mix(from: Rgb, to: Rgb, share: number): Rgb {
  const between = (part: keyof Rgb) => Math.round(from[part] + (to[part] - from[part]) * share);
  return { red: between("red"), green: between("green"), blue: between("blue") };
}

function buildRule(
  selector: string,
  properties: { readonly [name: string]: Rgb | string },
): string {
  const lines = Object.entries(properties).map(
    ([name, value]) => `${name}: ${typeof value === "string" ? value : toCssColor(value)};`,
  );
  return `${selector} { ${lines.join(" ")} }`;
}

function toCssColor({ red, green, blue }: Rgb): string {
  return `rgb(${red} ${green} ${blue})`;
}
