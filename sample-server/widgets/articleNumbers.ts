import type { Dimension, Member } from "../company/dimensions.ts";
import type { GridRecord } from "./gridRecords.ts";
import type { WidgetView } from "./WidgetView.ts";

/** The column with the numbers of the products' barcodes. */
const COLUMN = {
  dataIndex: "kdesc_article",
  text: "Article Number",
  headerType: "measureField",
  headerSubType: "description",
  align: "right",
  sortable: false,
  isShowBarcode: true,
};

function hasArticleNumbers({ widget, by }: WidgetView): boolean {
  return widget.grid?.hasArticleNumbers === true && isProductDimension(by);
}

export function listArticleNumberColumns(view: WidgetView): (typeof COLUMN)[] {
  return hasArticleNumbers(view) ? [COLUMN] : [];
}

export function describeArticleNumberCell(view: WidgetView, member: Member): GridRecord {
  if (!hasArticleNumbers(view) || !view.by) return {};
  return { [COLUMN.dataIndex]: makeArticleNumber(view.by.members.indexOf(member)) };
}

function isProductDimension(dimension: Dimension | undefined): boolean {
  return dimension?.key === "product" && dimension.dimId === undefined;
}

/**
 * Returns the number of a product. Numbers that start with 2 are for a shop's own use, so they belong to no
 * real product. Most have 13 digits. Some have ten, like codes from overseas without their first and last
 * digit. A few have eight, which clients can't show as a barcode.
 */
function makeArticleNumber(position: number): string {
  const digits = String(100_000 + ((position * 7919) % 900_000));
  if (position % 17 === 5) return `24${digits}`;
  if (position % 7 === 3) return `2040${digits}`;
  const start = `204018${digits}`;
  const sum = [...start].reduce((total, digit, at) => total + Number(digit) * (at % 2 ? 3 : 1), 0);
  return `${start}${(10 - (sum % 10)) % 10}`;
}
