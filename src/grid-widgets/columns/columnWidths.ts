import { levelOf } from "../cells/describeCell.ts";
import { type GridRow, type HeaderDescriptor, type HeaderNode, listLeaves } from "../gridData.ts";

/** Gives the width of a text in a cell, in pixels. */
export type MeasureText = (text: string) => number;

export interface ColumnSize {
  readonly width: number;
  /** Some value has a sign behind it. All others keep its room free, so that figures line up. */
  readonly hasSigns: boolean;
  /** Some text may not fit after all, and must not run into the next column. */
  readonly isTight: boolean;
}

const NARROWEST = 75;
const MARGIN = 16;
const ARROW_WIDTH = 24;
/** Keeps neighbouring values apart. */
const SPACER = "ABC";
/** What is shown is up to a third wider than what is measured. Up to here the margins make up for it. */
const SAFE_WIDTH = 90;
const FIRST_PRINTED = 32;
/** Ways to mark a value that need no room behind it. */
const SIGNLESS = /style-(cell|text)/;

/** By data index, as wide as the widest text of each column. */
export function calculateColumnWidths(
  headers: readonly HeaderNode[],
  records: readonly GridRow[],
  measure: MeasureText,
  extraWidth = 0,
): ReadonlyMap<string, ColumnSize> {
  const offset = measure(SPACER) + MARGIN + extraWidth;
  const leaves = listLeaves(headers);
  const contents = measureContents(leaves, records, measure);
  return new Map(
    leaves.map((header) => {
      const { dataIndex = "", text = "" } = header;
      const { texts = 0, signs = 0, hasSigns = false } = contents.get(dataIndex) ?? {};
      const arrows = hasArrows(header, records) ? ARROW_WIDTH : 0;
      const width = Math.ceil(Math.max(texts, measure(text)) + offset + signs + arrows);
      const size = { width: Math.max(NARROWEST, width), hasSigns, isTight: texts > SAFE_WIDTH };
      return [dataIndex, size];
    }),
  );
}

interface Content {
  texts: number;
  signs: number;
  hasSigns: boolean;
}

function measureContents(
  leaves: readonly HeaderDescriptor[],
  records: readonly GridRow[],
  measure: MeasureText,
): ReadonlyMap<string, Content> {
  const contents = new Map<string, Content>();
  const readers = new Map<string, (value: unknown, record: GridRow) => void>();
  for (const { dataIndex = "" } of leaves) {
    const content = { texts: 0, signs: 0, hasSigns: false };
    contents.set(dataIndex, content);
    readers.set(dataIndex, (value) => {
      const width = measure(String(value ?? ""));
      if (width > content.texts) content.texts = width;
    });
    readers.set(`${dataIndex}_color`, (color, record) => {
      if (!color) return;
      content.signs = Math.max(content.signs, Number(record[`${dataIndex}_styleWidth`] ?? 0));
      content.hasSigns ||= !SIGNLESS.test(String(record[`${dataIndex}_style`]));
    });
  }
  readFields(records, readers);
  return contents;
}

/** Hands 300,000 values over without looking for each: most records have the same fields in line. */
function readFields(
  records: readonly GridRow[],
  readers: ReadonlyMap<string, (value: unknown, record: GridRow) => void>,
): void {
  const names: string[] = [];
  const inLine: (((value: unknown, record: GridRow) => void) | undefined)[] = [];
  for (const record of records) {
    let position = 0;
    for (const name in record) {
      if (names[position] !== name) {
        names[position] = name;
        inLine[position] = readers.get(name);
      }
      inLine[position]?.(record[name], record);
      position++;
    }
  }
}

function hasArrows(header: HeaderDescriptor, records: readonly GridRow[]): boolean {
  const level = levelOf(header);
  if (level < 0 || header.headerSubType === "description") return false;
  return records.some((row) => row.groupBy === level && !row.leaf);
}

/**
 * Adds up the widths of single characters: close enough for columns, and many times faster than
 * measuring each text.
 */
export function measureByCharacter(measure: MeasureText): MeasureText {
  const latin = Float64Array.from({ length: 127 }, (_, code) =>
    code < FIRST_PRINTED ? 0 : measure(String.fromCharCode(code)),
  );
  const others = new Map<number, number>();
  const measureOther = (code: number) => {
    const width = others.get(code) ?? measure(String.fromCharCode(code));
    others.set(code, width);
    return width;
  };
  return (text) => {
    let sum = 0;
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      sum += latin[code] ?? measureOther(code);
    }
    return sum;
  };
}
