import { toList, toObject } from "../../../shared/core/json.ts";
import {
  readBoolean,
  readId,
  readList,
  readLooseObject,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import { uuid } from "../../../shared/core/uuid.ts";

/**
 * A field that sorts the rows or columns of a grid. Also contains all unknown fields of the server's data,
 * because they must be sent back.
 */
export interface Sort {
  /** Identifies the sort while the dialog is open. It is not saved. */
  readonly uid: string;
  /** The id of the selected `SortableField`. */
  readonly id: string;
  /** Empty until the user has selected a field. */
  readonly dataIndex: string;
  readonly direction: "ascending" | "descending";
  readonly isUserSet: boolean;
  /** 0 sorts the rows, 1 the columns. */
  readonly axisIndex: number;
  /** Sorts with the same `groupId` have one common line in the dialog. */
  readonly groupId?: number | string;
}

export interface SortableField {
  readonly id: string;
  readonly text: string;
  readonly groupName: string;
  readonly axisIndex: number;
}

const readSort = readLooseObject<Partial<Omit<Sort, "uid">>>(
  {
    id: readTextOrNumber,
    dataIndex: readText,
    direction: (data) => (data === "ascending" ? "ascending" : "descending"),
    isUserSet: readBoolean,
    axisIndex: readNumber,
    groupId: readId,
  },
  "dataIndex",
);

const readField = readObject<Partial<SortableField>>(
  {
    id: readTextOrNumber,
    text: readTextOrNumber,
    groupName: readTextOrNumber,
    axisIndex: readNumber,
  },
  "id",
);

/**
 * Returns the sortable columns, with the names of their groups. Needed for servers that don't list the fields
 * by which a grid can be sorted.
 */
function listSortableColumns(gridData: unknown): readonly Partial<SortableField>[] {
  const { headerTrees, headerMap } = toObject(toObject(gridData).columns);
  const headers = toObject(headerMap);
  const collect = (nodes: unknown, groupName: string): readonly Partial<SortableField>[] =>
    toList(nodes).flatMap((node) => {
      const { id, children } = toObject(node);
      const { dataIndex, text, sortable } = toObject(headers[String(id)]);
      const name = readTextOrNumber(text) ?? "";
      if (toList(children).length > 0) return collect(children, name);
      return sortable && dataIndex ? { id: String(dataIndex), text: name, groupName } : [];
    });
  return collect(headerTrees, "");
}

/** Reads the sort order of a grid, and the fields by which it can be sorted. */
export function readSorts(gridData: unknown) {
  const sortInfo = toObject(toObject(gridData).sortInfo);
  const listed = readList(readField)(sortInfo.availableSorts) ?? listSortableColumns(gridData);
  const sorts = (readList(readSort)(sortInfo.sorts) ?? []).map(({ dataIndex = "", ...sort }) => ({
    id: dataIndex,
    dataIndex,
    direction: "descending" as const,
    isUserSet: false,
    axisIndex: 0,
    ...sort,
    uid: uuid(),
  }));
  const fields = listed.map(
    ({ id = "", ...field }): SortableField => ({
      id,
      text: id,
      groupName: "",
      axisIndex: 0,
      ...field,
    }),
  );
  return {
    sorts: sorts as readonly Sort[],
    availableSorts: fields,
    hasMultipleAxes: sortInfo.hasMultipleAxes === true,
    allowSyncRowSort: sortInfo.allowSyncRowSort === true,
  };
}
