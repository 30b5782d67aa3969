import type { KeyPress } from "../../../shared/grid-cells/GridCursor.ts";
import { canBeInFigure } from "./numericEdit.ts";

/**
 * What a key does while the user is typing a figure:
 * - `writes`: it changes the text in the field
 * - `ends`: it saves the figure, and the cell stays marked
 * - `leads`: it saves the figure, and marks the next cell in this direction
 * - `gives up`: it closes the field without saving the figure
 * - `nothing`: it is ignored, because it can't be part of a figure
 * - `passes`: it is left to the host page or the browser
 */
type EffectWithinFigure = "writes" | "ends" | "leads" | "gives up" | "nothing" | "passes";

/**
 * What a key does after the user has finished a figure, and before they begin the next one:
 * - `writes`: it begins a figure in the marked cell
 * - `leads`: it marks another cell
 * - `opens`: it does the same as if the user were only reading the grid, such as opening a figure for
 *   correction
 * - `leaves`: it ends the entry of figures
 * - `passes`: it does nothing, because another key will follow
 */
type EffectBetweenFigures = "writes" | "leads" | "opens" | "leaves" | "passes";

export type PressedKey = Omit<KeyPress, "preventDefault">;

interface KeyEffects {
  readonly within: EffectWithinFigure;
  readonly between: EffectBetweenFigures;
}

/**
 * The effects of each key while the user is typing a figure (`within`) and between two figures. For the
 * reasons, see the comment at the start of `figureEntryRules.ts`.
 */
const KEY_EFFECTS = {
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
  /** The right arrow key, if the caret is at the end of a new figure. Otherwise, this key moves the caret. */
  ArrowRightAtEnd: { within: "leads", between: "leads" },
  Escape: { within: "gives up", between: "leaves" },
  letter: { within: "nothing", between: "leaves" },
  /** Characters that are not part of figures. Some are shortcuts of the host page, such as "/" and "?". */
  otherSign: { within: "writes", between: "leaves" },
  shortcut: { within: "passes", between: "leaves" },
  /** Some keyboards need a modifier key for digits. So pressing only this key has no effect. */
  modifier: { within: "passes", between: "passes" },
  /** All other keys, such as F2, Home, Delete and the space bar. */
  other: { within: "writes", between: "opens" },
} as const satisfies Readonly<Record<string, KeyEffects>>;

/**
 * Returns what a key does. `isAppendOnly` means that the user is typing a new figure, and has not moved the
 * caret back.
 */
export function keyEffectsOf(event: PressedKey, isAppendOnly = false): KeyEffects {
  return KEY_EFFECTS[classifyKey(event, isAppendOnly)];
}

function isModifier(key: string): boolean {
  return /^(Shift|CapsLock|NumLock|Control|Alt|AltGraph|Meta)$/.test(key);
}

function classifyKey(event: PressedKey, isAppendOnly: boolean): keyof typeof KEY_EFFECTS {
  const { key, shiftKey } = event;
  if (isModifier(key)) return "modifier";
  if (key === "Enter" || key === "Escape") return key;
  if (isShortcut(event)) return "shortcut";
  if (/^\p{L}$/u.test(key)) return "letter";
  if (/^[!"#&*/:;<=>?@[\\\]^_`{|}~]$/.test(key)) return "otherSign";
  if (canBeInFigure(key)) return "figure";
  if (key === "ArrowRight" && isAppendOnly && !shiftKey) return "ArrowRightAtEnd";
  return key in KEY_EFFECTS ? (key as keyof typeof KEY_EFFECTS) : "other";
}

/**
 * Whether the host page or the browser may have a shortcut with this key. Arrow keys are none, because the
 * grid treats them in the same way with and without Ctrl.
 */
function isShortcut({ key, ctrlKey, metaKey, altKey }: PressedKey): boolean {
  const isCtrl = ctrlKey && !key.startsWith("Arrow");
  return isCtrl || metaKey || altKey || /^F([13-9]|1\d)$/.test(key);
}
