import type { KeyPress } from "../../../shared/grid-cells/GridCursor.ts";
import { isFigureKey } from "./numericEdit.ts";

/**
 * What a key does to a figure that is being entered:
 * - `writes`: it is for the field;
 * - `ends`: the figure is saved, and its cell stays marked;
 * - `leads`: the same, and the next cell in this direction is marked;
 * - `gives up`: the cell keeps what it had;
 * - `nothing`: it can't be in a figure;
 * - `passes`: the page or the browser has a use for it.
 */
type Within = "writes" | "ends" | "leads" | "gives up" | "nothing" | "passes";

/**
 * What it does once that has ended:
 * - `writes`: the marked cell gets the next figure;
 * - `leads`: another cell is marked;
 * - `opens`: it does what it always does to the marked cell, such as putting its figure right;
 * - `leaves`: its user does something else now;
 * - `passes`: another key is to follow.
 */
type Between = "writes" | "leads" | "opens" | "leaves" | "passes";

export type FigureKey = Omit<KeyPress, "preventDefault">;

interface Meaning {
  readonly within: Within;
  readonly between: Between;
}

/**
 * People enter long lists of figures and look at nothing but the paper beside the keyboard. So each digit is
 * for the marked cell and no other, and no figure takes the place of the one before, unless its user has
 * stayed there by Enter or gone back. Behind the last cell none is marked: what is typed there is for nobody.
 */
const MEANINGS = {
  figure: { within: "writes", between: "writes" },
  Backspace: { within: "writes", between: "writes" },
  Enter: { within: "ends", between: "opens" },
  Tab: { within: "leads", between: "leads" },
  ArrowUp: { within: "leads", between: "leads" },
  ArrowDown: { within: "leads", between: "leads" },
  PageUp: { within: "leads", between: "leads" },
  PageDown: { within: "leads", between: "leads" },
  ArrowLeft: { within: "writes", between: "leads" },
  ArrowRight: { within: "writes", between: "leads" },
  /** At the end of a figure that was just begun. In one that is put right, it leads through the digits. */
  ArrowRightAtEnd: { within: "leads", between: "leads" },
  Escape: { within: "gives up", between: "leaves" },
  letter: { within: "nothing", between: "leaves" },
  /** No figure has it, but pages have shortcuts such as "/" and "?". */
  otherSign: { within: "writes", between: "leaves" },
  shortcut: { within: "passes", between: "leaves" },
  /** Some keyboards write digits with it. */
  modifier: { within: "passes", between: "passes" },
  /** Such as F2, Home, Delete and the space bar. */
  other: { within: "writes", between: "opens" },
} as const satisfies Readonly<Record<string, Meaning>>;

/** `isAtNewEnd`: the caret stands at the end of a figure that was just begun, and has not left it. */
export function meaningOf(event: FigureKey, isAtNewEnd = false): Meaning {
  return MEANINGS[nameOf(event, isAtNewEnd)];
}

/** Another key is to follow. */
function isModifier(key: string): boolean {
  return /^(Shift|CapsLock|NumLock|Control|Alt|AltGraph|Meta)$/.test(key);
}

function nameOf(event: FigureKey, isAtNewEnd: boolean): keyof typeof MEANINGS {
  const { key, shiftKey } = event;
  if (isModifier(key)) return "modifier";
  if (key === "Enter" || key === "Escape") return key;
  if (isShortcut(event)) return "shortcut";
  if (/^\p{L}$/u.test(key)) return "letter";
  if (/^[!"#&*/:;<=>?@[\\\]^_`{|}~]$/.test(key)) return "otherSign";
  if (isFigureKey(key)) return "figure";
  if (key === "ArrowRight" && isAtNewEnd && !shiftKey) return "ArrowRightAtEnd";
  return key in MEANINGS ? (key as keyof typeof MEANINGS) : "other";
}

/** Of the page or the browser. In a grid, arrows lead to the same cells with Ctrl. */
function isShortcut({ key, ctrlKey, metaKey, altKey }: FigureKey): boolean {
  const isCtrl = ctrlKey && !key.startsWith("Arrow");
  return isCtrl || metaKey || altKey || /^F([13-9]|1\d)$/.test(key);
}
