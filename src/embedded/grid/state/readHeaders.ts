import {
  isObject,
  type JsonObject,
  toList,
  withoutNullsWithin,
} from "../../../shared/core/json.ts";
import { readAmount, readObject, readText } from "../../../shared/core/readers.ts";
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

/** The headers of columns or rows. What has no id or name is left out. */
export function readHeaders(given: unknown): HeaderStructure | undefined {
  if (!isObject(given)) return undefined;
  const headers = isObject(given.headerMap) ? Object.entries(given.headerMap) : [];
  return {
    ...given,
    headerTrees: readTrees(given.headerTrees),
    headerMap: Object.fromEntries(
      headers.flatMap(([id, header]) => (isObject(header) ? [[id, readHeader(header)]] : [])),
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

function readHeader(given: JsonObject): HeaderInfo {
  const { dataIndex, menuItems, deltaIds, dates, ...others } = withoutNullsWithin(given);
  return {
    ...others,
    ...(typeof dataIndex === "string" && { dataIndex }),
    ...(Array.isArray(menuItems) && { menuItems: menuItems.filter(isMenuItem) }),
    ...(Array.isArray(deltaIds) && { deltaIds: deltaIds.filter(isDeltaId) }),
    ...(Array.isArray(dates) && { dates: readDates(dates) ?? [] }),
  };
}

function isMenuItem(given: unknown): given is ServerMenuItem {
  return isObject(given) && typeof given.name === "string";
}

function isDeltaId(given: unknown): given is DeltaId {
  return isObject(given) && typeof given.item1 === "string" && typeof given.item2 === "string";
}

export function readSortInfo(given: unknown): SortInfo | undefined {
  if (!isObject(given)) return undefined;
  const { direction, ...others } = given;
  const read = readText(direction);
  return { ...others, ...(read !== undefined && { direction: read }) };
}

/** Some servers write numbers as texts. */
export const readPaging = readObject<PageData>({
  currentPage: readAmount,
  totalPages: readAmount,
  pageSize: readAmount,
  totalRecords: readAmount,
});
