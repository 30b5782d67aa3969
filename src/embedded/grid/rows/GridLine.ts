import { isObject, parseJson, toList } from "../../../shared/core/json.ts";
import type { GridRecord } from "../state/swapGrid.ts";

interface PathStep {
  readonly hostCode?: string;
  readonly description?: string;
}

/** One line of the grid: a row, or the place of one that has not come yet. */
export class GridLine {
  /** Its place among those with the same parent. */
  readonly index: number;
  readonly parent: GridLine | undefined;
  row: GridRecord | undefined;
  isOpen = false;
  /** Undefined until the rows below it have come. */
  children: readonly GridLine[] | undefined;
  #path: { readonly of: unknown; readonly list: readonly PathStep[] } | undefined;

  constructor(index: number, row?: GridRecord, parent?: GridLine) {
    this.index = index;
    this.row = row;
    this.parent = parent;
  }

  get level(): number {
    return this.parent ? this.parent.level + 1 : 1;
  }

  /** It can be opened. */
  get isGroup(): boolean {
    return this.row !== undefined && !this.row.leaf;
  }

  /** The one of the first level that it stands below, or itself. */
  get top(): GridLine {
    return this.parent?.top ?? this;
  }

  /** The members from the first level down to its own. */
  get pathList(): readonly PathStep[] {
    const path = this.row?.path;
    if (this.#path?.of !== path || !this.#path) {
      this.#path = { of: path, list: readPath(path) };
    }
    return this.#path.list;
  }
}

function readPath(path: unknown): readonly PathStep[] {
  return toList<PathStep>(typeof path === "string" ? parseJson(path) : path).filter(isObject);
}
