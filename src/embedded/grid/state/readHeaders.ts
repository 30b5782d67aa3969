import { isObject, toList, withoutNestedNulls } from "../../../shared/core/json.ts";
import {
  type Reader,
  readList,
  readLooseObject,
  readNumber,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import { readDates } from "./readRows.ts";
import type {
  HeaderInfo,
  HeaderNode,
  HeaderStructure,
  PagingInfo,
  ServerMenuItem,
  SortInfo,
} from "./serverGrid.ts";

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

/** Reads the headers of columns or rows. Leaves out headers without an id, and menu items without a name. */
export function readHeaders(data: unknown): HeaderStructure | undefined {
  if (!isObject(data)) return undefined;
  const headers = isObject(data.headerMap) ? Object.entries(data.headerMap) : [];
  return {
    ...data,
    headerTrees: readTrees(data.headerTrees),
    headerMap: Object.fromEntries(
      headers.flatMap(([id, headerData]) => {
        const header = readHeader(withoutNestedNulls(headerData));
        return header ? [[id, header]] : [];
      }),
    ),
  };
}

function readTrees(data: unknown): readonly HeaderNode[] {
  return toList<unknown>(data).flatMap((node) => {
    if (!isObject(node) || typeof node.id !== "string") return [];
    const children = node.children ? { children: readTrees(node.children) } : {};
    return [{ ...node, id: node.id, ...children }];
  });
}

export function readSortInfo(data: unknown): SortInfo | undefined {
  if (!isObject(data)) return undefined;
  const { direction, ...others } = data;
  const directionText = readText(direction);
  return { ...others, ...(directionText !== undefined && { direction: directionText }) };
}

const readPagingFields = readObject<Partial<PagingInfo>>({
  currentPage: readNumber,
  totalPages: readNumber,
  pageSize: readNumber,
  totalRecords: readNumber,
});

export const readPaging: Reader<PagingInfo> = (data) => {
  const fields = readPagingFields(data);
  return fields && { currentPage: 1, ...fields };
};
