/**
 * The shapes tell good from bad values even if the user can't see the colours. In the "swapped" styles, less
 * is better.
 */
const UP = { arrow: "M12 20V5M5 12l7-7 7 7", triangle: "M12 5l9 15H3z" };
const DOWN = { arrow: "M12 4v15M5 12l7 7 7-7", triangle: "M12 19L3 4h18z" };
const RIGHT = { arrow: "M4 12h15M12 5l7 7-7 7", triangle: "M19 12L4 21V3z" };
const CHECKS = { green: "M4 13l5 5L20 6", red: "M6 6l12 12M18 6L6 18", yellow: "M5 12h14" };
const DISC = "M12 4a8 8 0 1 0 .01 0z";
const DISCS = { green: DISC, red: `${DISC}M6 9h12v6H6z`, yellow: `${DISC}m0 2a6 6 0 1 0 .01 0z` };

type Color = keyof typeof CHECKS;
const SHAPES: Readonly<Record<string, (color: Color) => string>> = {
  "tabstyle-arrow": (color) => ({ green: UP, red: DOWN, yellow: RIGHT })[color].arrow,
  "tabstyle-check": (color) => CHECKS[color],
  "tabstyle-arrow-swapped": (color) => ({ green: DOWN, red: UP, yellow: RIGHT })[color].arrow,
  "tabstyle-triangle": (color) => ({ green: UP, red: DOWN, yellow: RIGHT })[color].triangle,
  "tabstyle-triangle-swapped": (color) => ({ green: DOWN, red: UP, yellow: RIGHT })[color].triangle,
  "tabstyle-circle": (color) => DISCS[color],
};
const DEFAULT = "tabstyle-arrow";

type Props = { style: string | undefined; color: string };

/** Shows the icon with which the server rates a location. */
export function HighlightIcon({ style = DEFAULT, color }: Props) {
  if (!isColor(color)) return null;
  const known = Object.hasOwn(SHAPES, style) ? style : DEFAULT;
  const isFilled = known.includes("triangle") || known.includes("circle");
  return (
    <svg
      viewBox="0 0 24 24"
      aria-hidden="true"
      className={`location-item-visual-indicator highlight-${color}`}
      data-highlight={`${known}-${color}`}
    >
      <path
        d={SHAPES[known]?.(color)}
        fill={isFilled ? "currentColor" : "none"}
        fillRule="evenodd"
        stroke="currentColor"
        strokeWidth="3"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}

function isColor(color: string): color is Color {
  return Object.hasOwn(CHECKS, color);
}
