import {
  getHarmonizingColor,
  getReadableColor,
  getTextColorOn,
  toSolidColor,
} from "../../../colors.ts";
import {
  type Box,
  boxPath,
  overlap,
  type PlacedText,
  type Shape,
  type TextLook,
} from "../../../shapes.ts";
import { theme } from "../../../theme.ts";
import { placeTextCentred } from "../../axes/labelsBelow.ts";
import { pointColor, type Series } from "../../series.ts";
import { centreOf, type PlacedLabel } from "./placeLabel.ts";

/** Returns the series of lines and markers of which at least one label is on a column. */
function findOnColumns(
  labels: readonly PlacedLabel[],
  columns: readonly (Box | undefined)[],
): ReadonlySet<Series> {
  const isOn = ({ label, box }: PlacedLabel) =>
    !label.series.type.hasColumns && columns.some((column) => column && overlap(column, box));
  return new Set(labels.filter(isOn).map(({ label }) => label.series));
}

function colorOf(
  { label, isInside, rotation }: PlacedLabel,
  onColumns: ReadonlySet<Series>,
): string {
  const { options, series } = label;
  const given = options.color ?? options.style?.color ?? toSolidColor(series.color);
  if (isInside) {
    const behind = toSolidColor(pointColor(series, label.index));
    return rotation || given === "contrast"
      ? getTextColorOn(behind)
      : getReadableColor(given, behind);
  }
  // Over columns and areas, black is readable on all colours.
  const isOnColor = onColumns.has(series) || (series.stack && !series.type.hasColumns);
  // Labels that are meant for the inside of their columns may be white. Outside, white would be invisible.
  const isForInside = (series.stack || options.inside) && getTextColorOn(given) === "#000000";
  return given === "contrast" || isOnColor || isForInside ? "#000000" : given;
}

function drawLabelBackground({ label, box }: PlacedLabel, color: string): Shape[] {
  const { backgroundColor, borderColor, borderWidth = 0 } = label.options;
  if (!backgroundColor && !(borderColor && borderWidth)) return [];
  const fill = backgroundColor === "harmonize" ? getHarmonizingColor(color) : backgroundColor;
  const border =
    borderColor && borderWidth ? { stroke: borderColor, strokeWidth: borderWidth } : {};
  return [{ kind: "path", d: boxPath(box), ...(fill && { fill }), ...border }];
}

/**
 * Returns the colour of the outline that makes a label readable. Inside a column, only light text has an
 * outline.
 */
function haloOf({ isInside, label }: PlacedLabel, color: string): string | undefined {
  if (!isInside) return theme.halo;
  const hasShadow = label.options.style?.textShadow && getTextColorOn(color) === "#000000";
  return hasShadow ? "rgba(0,0,0,.3)" : undefined;
}

interface LabelGroup {
  readonly look: TextLook;
  readonly labels: PlacedLabel[];
}

function byLook(
  labels: readonly PlacedLabel[],
  onColumns: ReadonlySet<Series>,
): Iterable<LabelGroup> {
  const groups = new Map<string, LabelGroup>();
  for (const placed of labels) {
    const { font } = placed.label;
    const color = colorOf(placed, onColumns);
    const halo = haloOf(placed, color);
    const key = `${font.css} ${color} ${halo}`;
    const textLook = { font, color, anchor: "middle", ...(halo && { halo }) } as const;
    const group = groups.get(key) ?? { look: textLook, labels: [] };
    group.labels.push(placed);
    groups.set(key, group);
  }
  return groups.values();
}

function placeText({ label, box, rotation }: PlacedLabel): PlacedText {
  const [x, y] = centreOf(box);
  return placeTextCentred(label.text, x, y, label.font, rotation);
}

export function drawLabels(
  labels: readonly PlacedLabel[],
  columns: readonly (Box | undefined)[],
): Shape[] {
  const groups = byLook(labels, findOnColumns(labels, columns));
  return Array.from(groups).flatMap(({ look: textLook, labels: alike }): Shape[] => [
    ...alike.flatMap((placed) => drawLabelBackground(placed, textLook.color)),
    { kind: "texts", ...textLook, texts: alike.map(placeText) },
  ]);
}
