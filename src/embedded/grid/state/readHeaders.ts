import { isObject, toList, withoutNullsWithin } from "../../../shared/core/json.ts";
import {
  type Reader,
  readAmount,
  readList,
  readObject,
  readText,
  readWithin,
} from "../../../shared/core/readers.ts";
import { readDates } from "./readRecords.ts";
import type {
  HeaderInfo,
  HeaderNode,
  HeaderStructure,
  PageData,
  ServerMenuItem,
  SortInfo,
} from "./swapGrid.ts";

type DeltaId = NonNullable<HeaderInfo["deltaIds"]>[number];
type CheckedField =
  "dataIndex" | "width" | "userWidth" | "groupBy" | "rowIndex" | "dates" | "menuItems" | "deltaIds";

const readHeader = readWithin<Pick<HeaderInfo, CheckedField>>({
  dataIndex: readText,
  width: readAmount,
  userWidth: readAmount,
  groupBy: readAmount,
  rowIndex: readAmount,
  dates: readDates,
  menuItems: readList(readWithin<Pick<ServerMenuItem, "name">>({ name: readText }, "name")),
  deltaIds: readList(readWithin<DeltaId>({ item1: readText, item2: readText }, "item1", "item2")),
});

/** Reads the headers of columns or rows. Leaves out headers without an id and menu items without a name. */
export function readHeaders(given: unknown): HeaderStructure | undefined {
  if (!isObject(given)) return undefined;
  const headers = isObject(given.headerMap) ? Object.entries(given.headerMap) : [];
  return {
    ...given,
    headerTrees: readTrees(given.headerTrees),
    headerMap: Object.fromEntries(
      headers.flatMap(([id, sent]) => {
        const header = readHeader(withoutNullsWithin(sent));
        return header ? [[id, header]] : [];
      }),
    ),
  };
}

function readTrees(given: unknown): readonly HeaderNode[] {
  return toList<unknown>(given).flatMap((node) => {
    if (!isObject(node) || typeof node.id !== "string") return [];
    const children = node.children ? { children: readTrees(node.children) } : {};
    return [{ ...node, id: node.id, ...children }];
  });
}

export function readSortInfo(given: unknown): SortInfo | undefined {
  if (!isObject(given)) return undefined;
  const { direction, ...others } = given;
  const read = readText(direction);
  return { ...others, ...(read !== undefined && { direction: read }) };
}

const readPagingFields = readObject<Partial<PageData>>({
  currentPage: readAmount,
  totalPages: readAmount,
  pageSize: readAmount,
  totalRecords: readAmount,
});

export const readPaging: Reader<PageData> = (given) => {
  const fields = readPagingFields(given);
  return fields && { currentPage: 1, ...fields };
};
