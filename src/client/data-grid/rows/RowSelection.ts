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
  /** The row that the server has focused. */
  readonly focusRow: GridRow | undefined;
}

/** The selected rows: the one that the server has focused, or those that the user has selected. */
export class RowSelection {
  readonly #source: Source;
  /** The user's selection, which ends with the next answer. */
  readonly #choice: OwnedValue<SelectedKeys>;
  /** The row whose panel is open. It looks selected until the panel closes. */
  openedRow: object | undefined = undefined;
  /** The selection that must remain after the current request. */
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

  /** Whether the selection was made by the user, not by the server's answer. */
  get isByUser(): boolean {
    return this.#userSelection !== undefined;
  }

  get #userSelection(): SelectedKeys | undefined {
    return this.#choice.value ?? this.kept;
  }

  get isMultiple(): boolean {
    return this.current.mode === "MULTI";
  }

  /** A function that returns whether a row is selected. Each change of the selection replaces it. */
  get isSelected(): (row: GridRow) => boolean {
    const { keys } = this.current;
    return (row) => keys.size > 0 && isMember(row) && keys.has(keyOf(row));
  }

  /** A function that returns whether a row looks selected. Each change of the selection replaces it. */
  get isMarked(): (row: GridRow) => boolean {
    const { openedRow, isSelected } = this;
    return (row) => row === openedRow || isSelected(row);
  }

  has(row: GridRow): boolean {
    return this.isSelected(row);
  }

  /**
   * Selects or deselects a row. Returns false if it can't be selected. After the last row is deselected, a
   * tap opens a row's panel again.
   */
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

  /** Keeps the selection while a request changes the rows. */
  async keepDuring(ask: () => Promise<boolean>): Promise<void> {
    const { current } = this;
    this.kept = current;
    if (await ask()) this.#choice.value = current;
    this.kept = undefined;
  }
}

/** Whether all rows are below the same member. */
export function haveSameParent(rows: readonly GridRow[]): boolean {
  const [first, ...others] = rows.map(({ path }) => (decodePath(path) ?? []).slice(0, -1));
  return others.every((parent: MemberPath) => isSamePath(parent, first ?? []));
}

function isMember(row: GridRow): boolean {
  return Boolean(row.hostcode) && !isTotalOrAverage(row);
}

/** Uses the whole path, because a member can be below several others when rows are expanded. */
function keyOf({ path, hostcode = "" }: GridRow): string {
  const items = decodePath(path) ?? [hostcode];
  return items.map((item) => (typeof item === "string" ? item : item.hostCode)).join("\n");
}
