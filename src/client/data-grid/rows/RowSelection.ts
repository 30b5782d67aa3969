import { OwnedValue } from "../../../shared/core/OwnedValue.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridRow } from "../gridData.ts";
import { isTotalOrAverage } from "./listRows.ts";
import { decodePath, isSamePath, type MemberPath } from "./memberPaths.ts";

interface SelectedKeys {
  readonly mode: "SIMPLE" | "MULTI";
  readonly keys: ReadonlySet<string>;
}

interface SelectionSource {
  readonly serverGrid: unknown;
  /** The row that the server has focused, for example after a search. */
  readonly focusedRow: GridRow | undefined;
}

/**
 * The selected rows: those that the user has selected or, if there are none, the one that the server has
 * focused.
 */
export class RowSelection {
  readonly #source: SelectionSource;
  /** The user's selection. The next answer of the server clears it. */
  readonly #choice: OwnedValue<SelectedKeys>;
  /** The row whose panel is open. It looks selected until the panel closes. */
  rowWithOpenPanel: object | undefined = undefined;
  /** Used while more rows are loading, because their answer clears the user's selection. */
  selectionWhileLoading: SelectedKeys | undefined = undefined;

  constructor(source: SelectionSource) {
    this.#source = source;
    this.#choice = new OwnedValue(() => source.serverGrid);
    observeFields(this);
  }

  get selectedKeys(): SelectedKeys {
    const { focusedRow } = this.#source;
    const ofAnswer: SelectedKeys = {
      mode: "SIMPLE",
      keys: new Set(focusedRow ? [getRowKey(focusedRow)] : []),
    };
    return this.#userSelection ?? ofAnswer;
  }

  /** Whether the selection is the user's. Otherwise, it is the row that the server has focused. */
  get isMadeByUser(): boolean {
    return this.#userSelection !== undefined;
  }

  get #userSelection(): SelectedKeys | undefined {
    return this.#choice.value ?? this.selectionWhileLoading;
  }

  get isMultiple(): boolean {
    return this.selectedKeys.mode === "MULTI";
  }

  /**
   * Returns whether a row is selected. Each change of the selection creates a new function, so that the grid
   * is redrawn.
   */
  get isSelected(): (row: GridRow) => boolean {
    const { keys } = this.selectedKeys;
    return (row) => keys.size > 0 && isMember(row) && keys.has(getRowKey(row));
  }

  /**
   * Returns whether a row looks selected. Each change of the selection creates a new function, so that the
   * grid is redrawn.
   */
  get looksSelected(): (row: GridRow) => boolean {
    const { rowWithOpenPanel, isSelected } = this;
    return (row) => row === rowWithOpenPanel || isSelected(row);
  }

  /** Selects or deselects a row. Returns false if the row has no member, such as a total. */
  setSelected(row: GridRow, isSelected: boolean, mode = this.selectedKeys.mode): boolean {
    if (!isMember(row)) return false;
    // The focused row looks selected, but the user has not selected it. A selection of several rows starts
    // without it.
    const continuesSelection = this.isMultiple || mode === "SIMPLE";
    const keys = new Set(continuesSelection ? this.selectedKeys.keys : []);
    if (isSelected) keys.add(getRowKey(row));
    else keys.delete(getRowKey(row));
    this.#choice.value = { mode: keys.size > 0 ? mode : "SIMPLE", keys };
    return true;
  }

  clear(): void {
    this.#choice.value = { mode: "SIMPLE", keys: new Set() };
  }

  /**
   * Keeps the selection while a request loads other rows. Otherwise, its answer would clear the selection.
   */
  async preserveDuring(sendRequest: () => Promise<boolean>): Promise<void> {
    const { selectedKeys } = this;
    this.selectionWhileLoading = selectedKeys;
    if (await sendRequest()) this.#choice.value = selectedKeys;
    this.selectionWhileLoading = undefined;
  }
}

export function haveSameParent(rows: readonly GridRow[]): boolean {
  const [first, ...others] = rows.map(({ path }) => (decodePath(path) ?? []).slice(0, -1));
  return others.every((parent: MemberPath) => isSamePath(parent, first ?? []));
}

function isMember(row: GridRow): boolean {
  return Boolean(row.hostcode) && !isTotalOrAverage(row);
}

/** Uses the whole path, because the same member can be below several others. */
function getRowKey({ path, hostcode = "" }: GridRow): string {
  const items = decodePath(path) ?? [hostcode];
  return items.map((item) => (typeof item === "string" ? item : item.hostCode)).join("\n");
}
