import { levelOf } from "../cells/describeCell.ts";
import { type GridRow, type HeaderDescriptor, type HeaderNode, listLeaves } from "../gridData.ts";
import { isSummaryRow } from "../rows/listRows.ts";
import { ARROW_WIDTH, CELL_PADDING, SIGN_WIDTH, SORT_ARROW_WIDTH } from "../sizes.ts";
import { alignOf } from "./arrangeColumns.ts";

type Weight = "normal" | "strong";

/** Gives the width of a text in a grid, in pixels. */
export type MeasureText = (text: string, weight?: Weight) => number;

export interface ColumnSize {
  readonly width: number;
  /** Some value has a sign behind it. All others keep its room free, so that figures line up. */
  readonly hasSigns: boolean;
  /** Some text may not fit, and must not run into the next column. */
  readonly isTight: boolean;
  /** There is no room for whole names. */
  readonly isShortened?: boolean;
}

const NARROWEST = 75;
/** Ways to mark a value that need no room behind it. */
const SIGNLESS = /style-(cell|text)/;
const STRONG_MARK = /style-text/;

/** By data index, as wide as the widest text of each column. */
export function calculateColumnWidths(
  headers: readonly HeaderNode[],
  records: readonly GridRow[],
  measure: MeasureText,
  extraWidth = 0,
): ReadonlyMap<string, ColumnSize> {
  const leaves = listLeaves(headers);
  const contents = measureContents(leaves, records, measure);
  const hasChildren = records.some(({ parentHostCode }) => parentHostCode);
  const sizes = new Map<string, ColumnSize>(
    leaves.map((header) => {
      const { dataIndex = "", text = "" } = header;
      const content = contents.get(dataIndex);
      const { texts = 0, signs = 0, hasSigns = false, isTight = false } = content ?? {};
      const isIndented = (hasChildren && alignOf(header) === "left") || hasArrows(header, records);
      const cells = texts + (isIndented ? ARROW_WIDTH - CELL_PADDING : 0) + 2 * CELL_PADDING;
      const width = Math.max(cells, measureHeader(text, measure)) + signs + extraWidth;
      return [dataIndex, { width: Math.max(NARROWEST, Math.ceil(width)), hasSigns, isTight }];
    }),
  );
  for (const group of headers) widenGroup(group, sizes, measure);
  return sizes;
}

/** What a caption says of its columns, such as their dates, is to be read to its end. */
function widenGroup(
  { header, children = [] }: HeaderNode,
  sizes: Map<string, ColumnSize>,
  measure: MeasureText,
): void {
  const own = listLeaves(children).flatMap(({ dataIndex = "" }) => {
    const size = sizes.get(dataIndex);
    return size ? [{ dataIndex, size }] : [];
  });
  const width = own.reduce((sum, { size }) => sum + size.width, 0);
  const missing = measureInTwoLines(header.text ?? "", measure) - width;
  if (missing <= 0) return;
  for (const { dataIndex, size } of own) {
    sizes.set(dataIndex, { ...size, width: size.width + Math.ceil(missing / own.length) });
  }
}

/** The least width at which a caption takes no more than two lines. */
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

/** The width of a caption that stands over several columns. */
export function measureCaption(text: string, measure: MeasureText): number {
  return Math.ceil(measure(text, "strong")) + 2 * CELL_PADDING;
}

/** The width of a header that keeps its text when the grid is sorted by it. */
export function measureHeader(text: string, measure: MeasureText): number {
  return Math.ceil(measure(text, "strong")) + SORT_ARROW_WIDTH + 2 * CELL_PADDING;
}

interface Content {
  texts: number;
  signs: number;
  hasSigns: boolean;
  isTight: boolean;
}

type ReadField = (value: unknown, weight: Weight, record: GridRow) => void;

function measureContents(
  leaves: readonly HeaderDescriptor[],
  records: readonly GridRow[],
  measure: MeasureText,
): ReadonlyMap<string, Content> {
  const contents = new Map<string, Content>();
  const readers = new Map<string, ReadField>();
  for (const header of leaves) {
    const { dataIndex = "", headerSubType } = header;
    const content: Content = { texts: 0, signs: 0, hasSigns: false, isTight: false };
    contents.set(dataIndex, content);
    const widen = (value: unknown, weight: Weight) => {
      const width = measure(String(value ?? ""), weight);
      if (width > content.texts) content.texts = width;
    };
    const isName = levelOf(header) >= 0 || headerSubType === "description";
    // Names get stronger when their row is opened, and are not to push the figures aside then.
    const widenName: ReadField = (value, weight, { leaf }) =>
      widen(value, leaf === false ? "strong" : weight);
    readers.set(dataIndex, isName ? widenName : widen);
    const styleField = `${dataIndex}_style`;
    const widthField = `${dataIndex}_styleWidth`;
    readers.set(`${dataIndex}_color`, (color, _, record) => {
      if (!color) return;
      const style = String(record[styleField]);
      const hasSign = !SIGNLESS.test(style);
      const given = Number(record[widthField] ?? 0);
      content.signs = Math.max(content.signs, given, hasSign ? SIGN_WIDTH : 0);
      content.hasSigns ||= hasSign;
      if (STRONG_MARK.test(style)) widen(record[dataIndex], "strong");
    });
    readers.set(`${dataIndex}_inlineStyle`, (style, _, record) => {
      if (!style) return;
      widen(record[dataIndex], "strong");
      content.isTight = true;
    });
  }
  readFields(records, readers);
  return contents;
}

/** Hands 300,000 values over without looking for each: most records have the same fields in line. */
function readFields(records: readonly GridRow[], readers: ReadonlyMap<string, ReadField>): void {
  const names: string[] = [];
  const inLine: (ReadField | undefined)[] = [];
  for (const record of records) {
    const weight = record.isFocused || isSummaryRow(record) ? "strong" : "normal";
    let position = 0;
    for (const name in record) {
      if (names[position] !== name) {
        names[position] = name;
        inLine[position] = readers.get(name);
      }
      inLine[position]?.(record[name], weight, record);
      position++;
    }
  }
}

function hasArrows(header: HeaderDescriptor, records: readonly GridRow[]): boolean {
  const level = levelOf(header);
  if (level < 0 || header.headerSubType === "description") return false;
  return records.some(({ groupBy = 1, leaf }) => groupBy === level && !leaf);
}
