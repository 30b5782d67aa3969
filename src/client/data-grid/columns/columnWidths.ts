import { getMemberLevel } from "../cells/describeCell.ts";
import {
  type GridRow,
  type HeaderDescriptor,
  type HeaderNode,
  listLeafHeaders,
} from "../gridData.ts";
import { isSummaryRow } from "../rows/listRows.ts";
import { ARROW_WIDTH, CELL_PADDING, ICON_WIDTH, SORT_ARROW_WIDTH } from "../sizes.ts";
import { getAlignment } from "./arrangeColumns.ts";

type Weight = "normal" | "strong";

/** Returns the width of a text in a grid, in pixels. */
export type MeasureText = (text: string, weight?: Weight) => number;

export interface ColumnSize {
  readonly width: number;
  /**
   * Whether any value in the column is followed by an icon. All other values then leave the same room, so
   * that the figures are aligned.
   */
  readonly hasIcons: boolean;
  /** Whether texts may be wider than the column. They must then be cut off before the next column. */
  readonly canOverflow: boolean;
  readonly hasShortenedNames?: boolean;
}

const MIN_WIDTH = 75;
/**
 * The number of rows that are measured in all columns. Further rows are only measured in the columns that are
 * visible at first.
 */
const FULLY_MEASURED_ROWS = 100;
const STYLES_WITHOUT_ICON = /style-(cell|text)/;
const BOLD_STYLES = /style-text/;

interface MeasuringOptions {
  /** Added to the width of each column. */
  readonly extraWidth?: number;
  /** Columns that start beyond this position are only measured by their first rows, which saves time. */
  readonly fullyMeasuredWidth?: number | undefined;
  /** A long header can't make its column wider than this. */
  readonly maxHeaderWidth?: number;
}

/** Returns the sizes of the columns by their `dataIndex`. Each column is as wide as its widest text. */
export function calculateColumnWidths(
  headers: readonly HeaderNode[],
  records: readonly GridRow[],
  measure: MeasureText,
  {
    extraWidth = 0,
    fullyMeasuredWidth = Infinity,
    maxHeaderWidth = Infinity,
  }: MeasuringOptions = {},
): ReadonlyMap<string, ColumnSize> {
  const leaves = listLeafHeaders(headers);
  const contents = measureContents(leaves, records, measure, fullyMeasuredWidth);
  const hasChildren = records.some(({ parentHostCode }) => parentHostCode);
  const sizes = new Map<string, ColumnSize>(
    leaves.map((header) => {
      const { dataIndex = "", text = "" } = header;
      const content = contents.get(dataIndex);
      const { textWidth = 0, iconWidth = 0, hasIcons = false, canOverflow = false } = content ?? {};
      const isIndented =
        (hasChildren && getAlignment(header) === "left") || hasArrows(header, records);
      const cellWidth =
        textWidth + (isIndented ? ARROW_WIDTH - CELL_PADDING : 0) + 2 * CELL_PADDING;
      const headerWidth = Math.min(measureColumnHeader(text, measure), maxHeaderWidth);
      const width = Math.max(cellWidth, headerWidth) + iconWidth + extraWidth;
      return [dataIndex, { width: Math.max(MIN_WIDTH, Math.ceil(width)), hasIcons, canOverflow }];
    }),
  );
  for (const group of headers) widenGroup(group, sizes, measure, maxHeaderWidth);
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
  maxWidth: number,
): void {
  const own = listLeafHeaders(children).flatMap(({ dataIndex = "" }) => {
    const size = sizes.get(dataIndex);
    return size ? [{ dataIndex, size }] : [];
  });
  const width = own.reduce((sum, { size }) => sum + size.width, 0);
  const text = header.text ?? "";
  // Don't search for the best line break in texts that need more than two lines anyway. With very long texts,
  // this would block the page.
  const isTooLong = measureGroupHeader(text, measure) > 2 * maxWidth;
  const missing =
    (isTooLong ? maxWidth : Math.min(measureInTwoLines(text, measure), maxWidth)) - width;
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
      measureGroupHeader(words.slice(0, index).join(" "), measure),
      measureGroupHeader(words.slice(index).join(" "), measure),
    ),
  );
  return Math.min(...widths);
}

/** Returns the width of a header above several columns, on one line. */
export function measureGroupHeader(text: string, measure: MeasureText): number {
  return Math.ceil(measure(text, "strong")) + 2 * CELL_PADDING;
}

/** Returns the width of a column's header, with room for the arrow of the sort order. */
export function measureColumnHeader(text: string, measure: MeasureText): number {
  return Math.ceil(measure(text, "strong")) + SORT_ARROW_WIDTH + 2 * CELL_PADDING;
}

interface ContentSize {
  textWidth: number;
  iconWidth: number;
  hasIcons: boolean;
  canOverflow: boolean;
}

interface MeasuredColumn {
  readonly dataIndex: string;
  readonly colorField: string;
  readonly inlineStyleField: string;
  readonly isName: boolean;
  readonly content: ContentSize;
}

function measureContents(
  leaves: readonly HeaderDescriptor[],
  records: readonly GridRow[],
  measure: MeasureText,
  fullyMeasuredWidth: number,
): ReadonlyMap<string, ContentSize> {
  const columns = leaves.map((header): MeasuredColumn => {
    const { dataIndex = "", headerSubType } = header;
    return {
      dataIndex,
      colorField: `${dataIndex}_color`,
      inlineStyleField: `${dataIndex}_inlineStyle`,
      isName: getMemberLevel(header) >= 0 || headerSubType === "description",
      content: { textWidth: 0, iconWidth: 0, hasIcons: false, canOverflow: false },
    };
  });
  measureRows(records.slice(0, FULLY_MEASURED_ROWS), columns, measure);
  let left = 0;
  const nearColumns = columns.filter(({ content }) => {
    const start = left;
    left += Math.max(MIN_WIDTH, content.textWidth);
    return start < fullyMeasuredWidth;
  });
  measureRows(records.slice(FULLY_MEASURED_ROWS), nearColumns, measure);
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
      const canBecomeBold = isName && record.leaf === false;
      const isStrong = isStrongRow || canBecomeBold || isTight || BOLD_STYLES.test(look);
      const text = String(record[dataIndex] ?? "");
      content.textWidth = Math.max(
        content.textWidth,
        measure(text, isStrong ? "strong" : "normal"),
      );
      content.canOverflow ||= isTight;
    }
  }
}

/**
 * Reserves room for the icon of a value that the server marks as good or bad. Returns the style of the mark,
 * such as "highstyle-arrow".
 */
function measureIcon(content: ContentSize, record: GridRow, dataIndex: string): string {
  const style = String(record[`${dataIndex}_style`]);
  const hasIcon = !STYLES_WITHOUT_ICON.test(style);
  const sentWidth = Number(record[`${dataIndex}_styleWidth`] ?? 0);
  content.iconWidth = Math.max(content.iconWidth, sentWidth, hasIcon ? ICON_WIDTH : 0);
  content.hasIcons ||= hasIcon;
  return style;
}

function hasArrows(header: HeaderDescriptor, records: readonly GridRow[]): boolean {
  const level = getMemberLevel(header);
  if (level < 0 || header.headerSubType === "description") return false;
  return records.some(({ groupBy = 1, leaf }) => groupBy === level && !leaf);
}
