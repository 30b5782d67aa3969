import { memberLevelOf } from "../cells/describeCell.ts";
import { type GridRow, type HeaderDescriptor, type HeaderNode, listLeaves } from "../gridData.ts";
import { isSummaryRow } from "../rows/listRows.ts";
import { ARROW_WIDTH, CELL_PADDING, SIGN_WIDTH, SORT_ARROW_WIDTH } from "../sizes.ts";
import { alignOf } from "./arrangeColumns.ts";

type Weight = "normal" | "strong";

/** Returns the width of a text in a grid, in pixels. */
export type MeasureText = (text: string, weight?: Weight) => number;

export interface ColumnSize {
  readonly width: number;
  /** Some values are followed by an icon. The others leave the same room, so that all figures are aligned. */
  readonly hasSigns: boolean;
  /** Some texts may be wider than the column, and must be cut off before the next one. */
  readonly isTight: boolean;
  readonly isShortened?: boolean;
}

const MIN_WIDTH = 75;
/**
 * So many rows are measured in all columns. Further rows are only measured in the columns that are visible at
 * first.
 */
const FIRST_ROWS = 100;
const SIGNLESS = /style-(cell|text)/;
const STRONG_MARK = /style-text/;

interface Limits {
  /** Added to the width of each column. */
  readonly extraWidth?: number;
  /** Columns that start beyond this position are only measured by their first rows, which saves time. */
  readonly reach?: number | undefined;
  /** A long header can't make its column wider than this. */
  readonly mostForCaption?: number;
}

/** Returns the sizes of the columns by their `dataIndex`. Each column is as wide as its widest text. */
export function calculateColumnWidths(
  headers: readonly HeaderNode[],
  records: readonly GridRow[],
  measure: MeasureText,
  { extraWidth = 0, reach = Infinity, mostForCaption = Infinity }: Limits = {},
): ReadonlyMap<string, ColumnSize> {
  const leaves = listLeaves(headers);
  const contents = measureContents(leaves, records, measure, reach);
  const hasChildren = records.some(({ parentHostCode }) => parentHostCode);
  const sizes = new Map<string, ColumnSize>(
    leaves.map((header) => {
      const { dataIndex = "", text = "" } = header;
      const content = contents.get(dataIndex);
      const { texts = 0, signs = 0, hasSigns = false, isTight = false } = content ?? {};
      const isIndented = (hasChildren && alignOf(header) === "left") || hasArrows(header, records);
      const cells = texts + (isIndented ? ARROW_WIDTH - CELL_PADDING : 0) + 2 * CELL_PADDING;
      const caption = Math.min(measureHeader(text, measure), mostForCaption);
      const width = Math.max(cells, caption) + signs + extraWidth;
      return [dataIndex, { width: Math.max(MIN_WIDTH, Math.ceil(width)), hasSigns, isTight }];
    }),
  );
  for (const group of headers) widenGroup(group, sizes, measure, mostForCaption);
  return sizes;
}

/**
 * Widens the columns of a group until the group's header fits on two lines. It may contain something
 * important, such as dates.
 */
function widenGroup(
  { header, children = [] }: HeaderNode,
  sizes: Map<string, ColumnSize>,
  measure: MeasureText,
  most: number,
): void {
  const own = listLeaves(children).flatMap(({ dataIndex = "" }) => {
    const size = sizes.get(dataIndex);
    return size ? [{ dataIndex, size }] : [];
  });
  const width = own.reduce((sum, { size }) => sum + size.width, 0);
  const text = header.text ?? "";
  // Don't search for the best line break in texts that need more than two lines anyway. With very long texts,
  // this would block the page.
  const isTooLong = measureCaption(text, measure) > 2 * most;
  const missing = (isTooLong ? most : Math.min(measureInTwoLines(text, measure), most)) - width;
  if (missing <= 0) return;
  for (const { dataIndex, size } of own) {
    sizes.set(dataIndex, { ...size, width: size.width + Math.ceil(missing / own.length) });
  }
}

/** Returns the smallest width at which a group's header fits on two lines. */
function measureInTwoLines(text: string, measure: MeasureText): number {
  const words = text.split(" ");
  const widths = words.map((_, index) =>
    Math.max(
      measureCaption(words.slice(0, index).join(" "), measure),
      measureCaption(words.slice(index).join(" "), measure),
    ),
  );
  return Math.min(...widths);
}

/** Returns the width of a header above several columns, on one line. */
export function measureCaption(text: string, measure: MeasureText): number {
  return Math.ceil(measure(text, "strong")) + 2 * CELL_PADDING;
}

/** Returns the width of a column's header, with room for the arrow of the sort order. */
export function measureHeader(text: string, measure: MeasureText): number {
  return Math.ceil(measure(text, "strong")) + SORT_ARROW_WIDTH + 2 * CELL_PADDING;
}

interface Content {
  texts: number;
  signs: number;
  hasSigns: boolean;
  isTight: boolean;
}

interface MeasuredColumn {
  readonly dataIndex: string;
  readonly colorField: string;
  readonly inlineStyleField: string;
  readonly isName: boolean;
  readonly content: Content;
}

function measureContents(
  leaves: readonly HeaderDescriptor[],
  records: readonly GridRow[],
  measure: MeasureText,
  reach: number,
): ReadonlyMap<string, Content> {
  const columns = leaves.map((header): MeasuredColumn => {
    const { dataIndex = "", headerSubType } = header;
    return {
      dataIndex,
      colorField: `${dataIndex}_color`,
      inlineStyleField: `${dataIndex}_inlineStyle`,
      isName: memberLevelOf(header) >= 0 || headerSubType === "description",
      content: { texts: 0, signs: 0, hasSigns: false, isTight: false },
    };
  });
  measureRows(records.slice(0, FIRST_ROWS), columns, measure);
  let left = 0;
  const near = columns.filter(({ content }) => {
    const start = left;
    left += Math.max(MIN_WIDTH, content.texts);
    return start < reach;
  });
  measureRows(records.slice(FIRST_ROWS), near, measure);
  return new Map(columns.map(({ dataIndex, content }) => [dataIndex, content]));
}

/** Measures row by row, because measuring column by column takes twice as long. */
function measureRows(
  records: readonly GridRow[],
  columns: readonly MeasuredColumn[],
  measure: MeasureText,
): void {
  for (const record of records) {
    const isStrongRow = Boolean(record.isFocused) || isSummaryRow(record);
    for (const column of columns) {
      const { dataIndex, colorField, inlineStyleField, isName, content } = column;
      const look = record[colorField] ? measureIcon(content, record, dataIndex) : "";
      const isTight = Boolean(record[inlineStyleField]);
      // Names become bold when their row is expanded. Reserve room for this, so that the figures don't move.
      const isOpened = isName && record.leaf === false;
      const isStrong = isStrongRow || isOpened || isTight || STRONG_MARK.test(look);
      const text = String(record[dataIndex] ?? "");
      content.texts = Math.max(content.texts, measure(text, isStrong ? "strong" : "normal"));
      content.isTight ||= isTight;
    }
  }
}

/** Reserves room for the icon after a marked value, and returns the style of the mark. */
function measureIcon(content: Content, record: GridRow, dataIndex: string): string {
  const style = String(record[`${dataIndex}_style`]);
  const hasSign = !SIGNLESS.test(style);
  const given = Number(record[`${dataIndex}_styleWidth`] ?? 0);
  content.signs = Math.max(content.signs, given, hasSign ? SIGN_WIDTH : 0);
  content.hasSigns ||= hasSign;
  return style;
}

function hasArrows(header: HeaderDescriptor, records: readonly GridRow[]): boolean {
  const level = memberLevelOf(header);
  if (level < 0 || header.headerSubType === "description") return false;
  return records.some(({ groupBy = 1, leaf }) => groupBy === level && !leaf);
}
