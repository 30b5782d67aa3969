import { getTextColorOn } from "../colors.ts";
import type { ChartOptions } from "../options.ts";
import type { ChartInput } from "../scene.ts";
import { type Box, bottom, overlaps, type PlacedText, right, type Shape } from "../shapes.ts";
import { fillTemplate } from "../template.ts";
import {
  type Font,
  getChartFont,
  lineHeight,
  type MeasureText,
  toBold,
  wrapText,
} from "../text.ts";
import { theme } from "../theme.ts";
import type { TreemapCell } from "./cells.ts";

const DEFAULT_FORMAT = "{point.name}\n{point.changeValue}";
/** In pixels, between a text and the edges of its cell. */
const PADDING = 4;
const OUTER_PADDING = 5;
const OUTER_INSET = 3;
/** In pixels, between a column or row of the tree map and the name above it. */
const NAME_DISTANCE = 3;
const MIN_ROOM_BELOW_PX = 20;
/** A name is left out if there is room for only this many letters, or fewer. */
const MIN_LETTERS = 4;

/**
 * The name of an outer cell. It is in the top left corner of the cell, and covers a part of the inner cells.
 */
export interface OuterCellName {
  readonly cell: TreemapCell;
  readonly lines: readonly string[];
  readonly box: Box;
}

type LabelInput = Pick<ChartInput, "options" | "measure" | "locale">;

interface TextSettings {
  readonly font: Font;
  readonly measure: MeasureText;
  /**
   * The template for the texts of a cell. Its first line can be shortened, the others are left out if they
   * don't fit.
   */
  readonly format: string;
  readonly locale: string;
}

function getTextSettings(input: LabelInput): TextSettings {
  const { options, measure, locale = "en" } = input;
  const labelOptions = getLabelOptions(options);
  const font = getChartFont(input, theme.textSize, labelOptions.style);
  return { font, measure, format: labelOptions.format ?? DEFAULT_FORMAT, locale };
}

function getLabelOptions({ series, plotOptions }: ChartOptions) {
  const [labelOptions] = [series?.[0]?.dataLabels ?? plotOptions?.series?.dataLabels].flat();
  return labelOptions ?? {};
}

/** Breaks a name into at most `maxLines` lines. Returns no lines if there is only room for a few letters. */
function wrapName(name: string, width: number, maxLines: number, { font, measure }: TextSettings) {
  const lines = wrapText(name, width, maxLines, font, measure);
  // Leave out all lines after a shortened word. Otherwise, they would look like another name.
  const cut = lines.findIndex((line) => line.endsWith("…"));
  if (cut < 0) return lines;
  const shownLines = lines.slice(0, cut + 1);
  return shownLines.join("").length > MIN_LETTERS ? shownLines : [];
}

function placeOuterCellName(cell: TreemapCell, settings: TextSettings): OuterCellName | undefined {
  const { font, measure } = settings;
  const { left, top, width, height } = cell.box;
  const line = lineHeight(font);
  if (height < line) return undefined;
  const inset = Math.min(OUTER_INSET, (height - line) / 2);
  const free = width - 2 * (OUTER_PADDING + OUTER_INSET);
  // Use a second line only if there is enough room left for the inner cells.
  const lines = wrapName(cell.point.name ?? "", free, height >= 4 * line ? 2 : 1, settings);
  if (lines.length === 0) return undefined;
  const box = {
    left: left + OUTER_INSET,
    top: top + inset,
    width: Math.max(...lines.map((text) => measure(text, font))) + 2 * OUTER_PADDING,
    height: lines.length * line + Math.min(inset, 2),
  };
  return { cell, lines, box };
}

function getOuterTextSettings(input: LabelInput): TextSettings {
  const usual = getTextSettings(input);
  return { ...usual, font: toBold(usual.font) };
}

export function placeOuterCellNames(
  cells: readonly TreemapCell[],
  input: LabelInput,
): OuterCellName[] {
  if (getLabelOptions(input.options).enabled === false) return [];
  const settings = getOuterTextSettings(input);
  return cells
    .filter(({ hasInnerCells }) => hasInnerCells)
    .flatMap((cell) => placeOuterCellName(cell, settings) ?? []);
}

export function placeStripeNames(
  stripes: readonly TreemapCell[],
  input: LabelInput,
): OuterCellName[] {
  if (getLabelOptions(input.options).enabled === false) return [];
  const settings = getOuterTextSettings(input);
  return stripes.flatMap((cell) => {
    const { left, top, width } = cell.box;
    const free = width - 2 * OUTER_PADDING;
    const lines = wrapName(cell.point.name ?? "", free, 2, settings);
    const height = lines.length * lineHeight(settings.font) + NAME_DISTANCE;
    return lines.length > 0 ? { cell, lines, box: { left, top: top - height, width, height } } : [];
  });
}

/**
 * Returns the part of a cell that is not covered by the name of an outer cell. This is the part below the
 * name or beside it.
 */
function getFreeSpace({ box }: TreemapCell, labels: readonly OuterCellName[]): Box {
  const padded = (room: Box) => ({
    left: room.left + PADDING,
    top: room.top + PADDING / 2,
    width: room.width - 2 * PADDING,
    height: room.height - PADDING,
  });
  const covering = labels.find((label) => overlaps(label.box, box))?.box;
  if (!covering) return padded(box);
  const below = { ...box, top: bottom(covering), height: bottom(box) - bottom(covering) };
  const beside = { ...box, left: right(covering), width: right(box) - right(covering) };
  // Text below the name is easier to read than text beside it, even if there is less room.
  return padded(
    below.height >= MIN_ROOM_BELOW_PX || beside.width < below.width / 3 ? below : beside,
  );
}

/**
 * Returns the name of a cell, on several lines if necessary, and then those lines of the template that fit.
 */
function getCellLines(cell: TreemapCell, space: Box, settings: TextSettings): readonly string[] {
  const { font, measure, format, locale } = settings;
  const maxLines = Math.floor(space.height / lineHeight(font));
  if (maxLines < 1 || space.width < font.size * 2) return [];
  const [name = "", ...others] = format
    .split("\n")
    .map((line) => fillTemplate(line, { point: cell.point }, { locale }).trim())
    .filter(Boolean);
  const fitting = others
    .filter((line) => measure(line, font) <= space.width)
    .slice(0, maxLines - 1);
  const lines = wrapName(name, space.width, Math.min(maxLines - fitting.length, 3), settings);
  return lines.length > 0 ? [...lines, ...fitting] : [];
}

function placeCellTexts(cell: TreemapCell, space: Box, settings: TextSettings): PlacedText[] {
  const lines = getCellLines(cell, space, settings);
  const height = lineHeight(settings.font);
  const first = space.top + (space.height - lines.length * height) / 2 + settings.font.size;
  const x = Math.round((space.left + space.width / 2) * 10) / 10;
  return lines.map((text, line) => ({ text, x, y: Math.round(first + line * height) }));
}

/** Draws the texts of cells in black or white, and the names of outer cells on top of them. */
export function drawCellLabels(
  cells: readonly TreemapCell[],
  outer: readonly OuterCellName[],
  input: LabelInput,
): Shape[] {
  if (getLabelOptions(input.options).enabled === false) return [];
  const settings = getTextSettings(input);
  const byColor = new Map<string, PlacedText[]>();
  for (const cell of cells) {
    if (cell.hasInnerCells) continue;
    const letters = placeCellTexts(cell, getFreeSpace(cell, outer), settings);
    const color = getTextColorOn(cell.color);
    byColor.set(color, [...(byColor.get(color) ?? []), ...letters]);
  }
  const { font } = settings;
  return [
    ...Array.from(
      byColor,
      ([color, texts]): Shape => ({ kind: "texts", font, color, anchor: "middle", texts }),
    ),
    ...drawOuterCellNames(outer, toBold(font)),
  ];
}

function drawOuterCellNames(labels: readonly OuterCellName[], font: Font): Shape[] {
  if (labels.length === 0) return [];
  const texts = labels.flatMap(({ lines, box: { left, top } }) =>
    lines.map((text, line) => ({
      text,
      x: left + OUTER_PADDING,
      y: top + font.size + 2 + line * lineHeight(font),
    })),
  );
  return [{ kind: "texts", font, color: "#000000", anchor: "start", halo: theme.halo, texts }];
}
