import { toList, toObject } from "../../../shared/core/json.ts";
import {
  readAmount,
  readFlag,
  readId,
  readList,
  readObject,
  readText,
  readWithin,
  readWord,
} from "../../../shared/core/readers.ts";
import { uuid } from "../../../shared/core/uuid.ts";

/** One field by which a grid is sorted, with all else that the server says of it. */
export interface Sort {
  /** Tells it from all others while the dialog is open. */
  readonly uid: string;
  /** That of the chosen field. */
  readonly id: string;
  /** Empty until a field is chosen. */
  readonly dataIndex: string;
  readonly direction: "ascending" | "descending";
  readonly isUserSet: boolean;
  /** 0 sorts the rows, 1 the columns. */
  readonly axisIndex: number;
  /** Sorts that share it are one for the user. */
  readonly groupId?: number | string;
}

export interface SortableField {
  readonly id: string;
  readonly text: string;
  readonly groupName: string;
  readonly axisIndex: number;
}

const readSort = readWithin<Partial<Omit<Sort, "uid">>>(
  {
    id: readWord,
    dataIndex: readText,
    direction: (given) => (given === "ascending" ? "ascending" : "descending"),
    isUserSet: readFlag,
    axisIndex: readAmount,
    groupId: readId,
  },
  "dataIndex",
);

const readField = readObject<Partial<SortableField>>(
  { id: readWord, text: readWord, groupName: readWord, axisIndex: readAmount },
  "id",
);

/** The columns whose headers sort the grid, each with the name of its group. */
function readColumns(gridData: unknown): readonly Partial<SortableField>[] {
  const { headerTrees, headerMap } = toObject(toObject(gridData).columns);
  const headers = toObject(headerMap);
  const collect = (nodes: unknown, groupName: string): readonly Partial<SortableField>[] =>
    toList(nodes).flatMap((node) => {
      const { id, children } = toObject(node);
      const { dataIndex, text, sortable } = toObject(headers[String(id)]);
      const name = readWord(text) ?? "";
      if (toList(children).length > 0) return collect(children, name);
      return sortable && dataIndex ? { id: String(dataIndex), text: name, groupName } : [];
    });
  return collect(headerTrees, "");
}

/** What the server says about the order of a grid, and about what else it could be sorted by. */
export function readSorts(gridData: unknown) {
  const sortInfo = toObject(toObject(gridData).sortInfo);
  const listed = readList(readField)(sortInfo.availableSorts) ?? readColumns(gridData);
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
