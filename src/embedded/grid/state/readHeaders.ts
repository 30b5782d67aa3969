import { isObject, toList, withoutNestedNulls } from "../../../shared/core/json.ts";
import {
  type Reader,
  readList,
  readLooseObject,
  readNumber,
  readObject,
  readText,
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

const readHeader = readLooseObject<Pick<HeaderInfo, CheckedField>>({
  dataIndex: readText,
  width: readNumber,
  userWidth: readNumber,
  groupBy: readNumber,
  rowIndex: readNumber,
  dates: readDates,
  menuItems: readList(readLooseObject<Pick<ServerMenuItem, "name">>({ name: readText }, "name")),
  deltaIds: readList(
    readLooseObject<DeltaId>({ item1: readText, item2: readText }, "item1", "item2"),
  ),
});

/** Leaves out headers without an id, and menu items without a name. */
export function readHeaders(given: unknown): HeaderStructure | undefined {
  if (!isObject(given)) return undefined;
  const headers = isObject(given.headerMap) ? Object.entries(given.headerMap) : [];
  return {
    ...given,
    headerTrees: readTrees(given.headerTrees),
    headerMap: Object.fromEntries(
      headers.flatMap(([id, sent]) => {
        const header = readHeader(withoutNestedNulls(sent));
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
  currentPage: readNumber,
  totalPages: readNumber,
  pageSize: readNumber,
  totalRecords: readNumber,
});

export const readPaging: Reader<PageData> = (given) => {
  const fields = readPagingFields(given);
  return fields && { currentPage: 1, ...fields };
};
