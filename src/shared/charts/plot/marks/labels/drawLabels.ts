import {
  getBackgroundForText,
  getReadableColor,
  getTextColorOn,
  toSolidColor,
} from "../../../colors.ts";
import {
  type Box,
  boxPath,
  overlaps,
  type PlacedText,
  type Shape,
  type TextAppearance,
} from "../../../shapes.ts";
import { theme } from "../../../theme.ts";
import { placeTextCentered } from "../../axes/placeText.ts";
import { getPointColor, type Series } from "../../series.ts";
import { getCenter, type PlacedLabel } from "./placeLabel.ts";

/** Returns the series of lines and markers of which at least one label is on a column. */
function findSeriesOnColumns(
  labels: readonly PlacedLabel[],
  columns: readonly (Box | undefined)[],
): ReadonlySet<Series> {
  const isOn = ({ label, box }: PlacedLabel) =>
    !label.series.type.hasColumns && columns.some((column) => column && overlaps(column, box));
  return new Set(labels.filter(isOn).map(({ label }) => label.series));
}

function getLabelColor(
  { label, isInside, rotation }: PlacedLabel,
  onColumns: ReadonlySet<Series>,
): string {
  const { options, series } = label;
  const ownColor = options.color ?? options.style?.color ?? toSolidColor(series.color);
  if (isInside) {
    const background = toSolidColor(getPointColor(series, label.index));
    return rotation || ownColor === "contrast"
      ? getTextColorOn(background)
      : getReadableColor(ownColor, background);
  }
  // Labels on columns and stacked areas are black, which is readable on all of their colours.
  const isOnColor = onColumns.has(series) || (series.valueRanges && !series.type.hasColumns);
  // Labels that are meant for the inside of their columns may be white. Outside, white would be invisible.
  const isForInside =
    (series.valueRanges || options.inside) && getTextColorOn(ownColor) === "#000000";
  return ownColor === "contrast" || isOnColor || isForInside ? "#000000" : ownColor;
}

function drawLabelBackground({ label, box }: PlacedLabel, color: string): Shape[] {
  const { backgroundColor, borderColor, borderWidth = 0 } = label.options;
  if (!backgroundColor && !(borderColor && borderWidth)) return [];
  const fill = backgroundColor === "harmonize" ? getBackgroundForText(color) : backgroundColor;
  const border =
    borderColor && borderWidth ? { stroke: borderColor, strokeWidth: borderWidth } : {};
  return [{ kind: "path", d: boxPath(box), ...(fill && { fill }), ...border }];
}

/**
 * Returns the colour of the outline that makes a label readable. Inside a column, only light text has an
 * outline.
 */
function getLabelHalo({ isInside, label }: PlacedLabel, color: string): string | undefined {
  if (!isInside) return theme.halo;
  const hasShadow = label.options.style?.textShadow && getTextColorOn(color) === "#000000";
  return hasShadow ? "rgba(0,0,0,.3)" : undefined;
}

interface LabelGroup {
  readonly appearance: TextAppearance;
  readonly labels: PlacedLabel[];
}

function groupByAppearance(
  labels: readonly PlacedLabel[],
  onColumns: ReadonlySet<Series>,
): Iterable<LabelGroup> {
  const groups = new Map<string, LabelGroup>();
  for (const placed of labels) {
    const { font } = placed.label;
    const color = getLabelColor(placed, onColumns);
    const halo = getLabelHalo(placed, color);
    const key = `${font.css} ${color} ${halo}`;
    const textLook = { font, color, anchor: "middle", ...(halo && { halo }) } as const;
    const group = groups.get(key) ?? { appearance: textLook, labels: [] };
    group.labels.push(placed);
    groups.set(key, group);
  }
  return groups.values();
}

function placeText({ label, box, rotation }: PlacedLabel): PlacedText {
  const [x, y] = getCenter(box);
  return placeTextCentered(label.text, x, y, label.font, rotation);
}

export function drawLabels(
  labels: readonly PlacedLabel[],
  columns: readonly (Box | undefined)[],
): Shape[] {
  const groups = groupByAppearance(labels, findSeriesOnColumns(labels, columns));
  return Array.from(groups).flatMap(({ appearance: textLook, labels: alike }): Shape[] => [
    ...alike.flatMap((placed) => drawLabelBackground(placed, textLook.color)),
    { kind: "texts", ...textLook, texts: alike.map(placeText) },
  ]);
}
