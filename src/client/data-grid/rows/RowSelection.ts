import { OwnedValue } from "../../../shared/core/OwnedValue.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridRow } from "../gridData.ts";
import { isTotalOrAverage } from "./listRows.ts";
import { decodePath, isSamePath, type MemberPath } from "./paths.ts";

interface SelectedKeys {
  readonly mode: "SIMPLE" | "MULTI";
  readonly keys: ReadonlySet<string>;
}

interface Source {
  readonly given: unknown;
  /** The row that the server has focused, for example after a search. */
  readonly focusRow: GridRow | undefined;
}

/**
 * The selected rows: those that the user has selected or, if there are none, the one that the server has
 * focused.
 */
export class RowSelection {
  readonly #source: Source;
  /** The user's selection. The next answer of the server clears it. */
  readonly #choice: OwnedValue<SelectedKeys>;
  /** The row whose panel is open. It looks selected until the panel closes. */
  openedRow: object | undefined = undefined;
  /** The selection while more rows are loading. */
  kept: SelectedKeys | undefined = undefined;

  constructor(source: Source) {
    this.#source = source;
    this.#choice = new OwnedValue(() => source.given);
    observeFields(this);
  }

  get current(): SelectedKeys {
    const { focusRow } = this.#source;
    const ofAnswer: SelectedKeys = {
      mode: "SIMPLE",
      keys: new Set(focusRow ? [keyOf(focusRow)] : []),
    };
    return this.#userSelection ?? ofAnswer;
  }

  /** Whether the selection is the user's. Otherwise, it is the row that the server has focused. */
  get isByUser(): boolean {
    return this.#userSelection !== undefined;
  }

  get #userSelection(): SelectedKeys | undefined {
    return this.#choice.value ?? this.kept;
  }

  get isMultiple(): boolean {
    return this.current.mode === "MULTI";
  }

  /**
   * Returns whether a row is selected. Each change of the selection creates a new function, so that the grid
   * is redrawn.
   */
  get isSelected(): (row: GridRow) => boolean {
    const { keys } = this.current;
    return (row) => keys.size > 0 && isMember(row) && keys.has(keyOf(row));
  }

  /**
   * Returns whether a row looks selected. Each change of the selection creates a new function, so that the
   * grid is redrawn.
   */
  get isMarked(): (row: GridRow) => boolean {
    const { openedRow, isSelected } = this;
    return (row) => row === openedRow || isSelected(row);
  }

  has(row: GridRow): boolean {
    return this.isSelected(row);
  }

  /** Selects or deselects a row. Returns false if the row has no member, such as a total. */
  setSelected(row: GridRow, isChosen: boolean, mode = this.current.mode): boolean {
    if (!isMember(row)) return false;
    // The user has not selected the focused row, so a selection of several rows starts without it.
    const isBegun = this.isMultiple || mode === "SIMPLE";
    const keys = new Set(isBegun ? this.current.keys : []);
    if (isChosen) keys.add(keyOf(row));
    else keys.delete(keyOf(row));
    this.#choice.value = { mode: keys.size > 0 ? mode : "SIMPLE", keys };
    return true;
  }

  clear(): void {
    this.#choice.value = { mode: "SIMPLE", keys: new Set() };
  }

  /**
   * Keeps the selection while a request loads other rows. Otherwise, its answer would clear the selection.
   */
  async keepDuring(ask: () => Promise<boolean>): Promise<void> {
    const { current } = this;
    this.kept = current;
    if (await ask()) this.#choice.value = current;
    this.kept = undefined;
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
function keyOf({ path, hostcode = "" }: GridRow): string {
  const items = decodePath(path) ?? [hostcode];
  return items.map((item) => (typeof item === "string" ? item : item.hostCode)).join("\n");
}
