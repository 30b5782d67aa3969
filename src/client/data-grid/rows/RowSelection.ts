import { observeFields } from "../../../shared/core/observeFields.ts";
import { Tied } from "../../../shared/core/Tied.ts";
import type { GridRow } from "../gridData.ts";
import { isTotalOrAverage } from "./listRows.ts";
import { decodePath, isSamePath, type MemberPath } from "./paths.ts";

interface Choice {
  readonly mode: "SIMPLE" | "MULTI";
  readonly keys: ReadonlySet<string>;
}

interface Source {
  readonly given: unknown;
  /** The row that the server leads to. */
  readonly focusRow: GridRow | undefined;
}

/** Which rows are chosen: the one in focus, or several that something is to be done with. */
export class RowSelection {
  readonly #source: Source;
  /** Each answer starts anew. */
  readonly #choice: Tied<Choice>;
  /** The row that a card is open about. As long as it is, the row looks chosen. */
  opened: object | undefined = undefined;
  /** What is to be chosen in the answer that is awaited. */
  kept: Choice | undefined = undefined;

  constructor(source: Source) {
    this.#source = source;
    this.#choice = new Tied(() => source.given);
    observeFields(this);
  }

  get current(): Choice {
    const { focusRow } = this.#source;
    const ofAnswer: Choice = { mode: "SIMPLE", keys: new Set(focusRow ? [keyOf(focusRow)] : []) };
    return this.#own ?? ofAnswer;
  }

  /** The answer has not made it: its user has, or it goes on from the rows before. */
  get isOwn(): boolean {
    return this.#own !== undefined;
  }

  get #own(): Choice | undefined {
    return this.#choice.value ?? this.kept;
  }

  get isMultiple(): boolean {
    return this.current.mode === "MULTI";
  }

  /** Tells of a row whether it is chosen. Another choice gives another function. */
  get test(): (row: GridRow) => boolean {
    const { keys } = this.current;
    return (row) => keys.size > 0 && isMember(row) && keys.has(keyOf(row));
  }

  /** The same for the eye. */
  get isMarked(): (row: GridRow) => boolean {
    const { opened, test } = this;
    return (row) => row === opened || test(row);
  }

  has(row: GridRow): boolean {
    return this.test(row);
  }

  /** Tells whether the row can be chosen at all. Without any row left, the next tap opens again. */
  choose(row: GridRow, isChosen: boolean, mode = this.current.mode): boolean {
    if (!isMember(row)) return false;
    // Nobody has chosen the row in focus: a choice of several begins without it.
    const isBegun = this.isMultiple || mode === "SIMPLE";
    const keys = new Set(isBegun ? this.current.keys : []);
    if (isChosen) keys.add(keyOf(row));
    else keys.delete(keyOf(row));
    this.#choice.value = { mode: keys.size > 0 ? mode : "SIMPLE", keys };
    return true;
  }

  end(): void {
    this.#choice.value = { mode: "SIMPLE", keys: new Set() };
  }

  /** Has the same members chosen in the answer, from the moment it comes. */
  async keepFor(ask: () => Promise<boolean>): Promise<void> {
    const { current } = this;
    this.kept = current;
    if (await ask()) this.#choice.value = current;
    this.kept = undefined;
  }
}

/** Whether all rows stand under the same member. */
export function shareParent(rows: readonly GridRow[]): boolean {
  const [first, ...others] = rows.map(({ path }) => (decodePath(path) ?? []).slice(0, -1));
  return others.every((parent: MemberPath) => isSamePath(parent, first ?? []));
}

function isMember(row: GridRow): boolean {
  return Boolean(row.hostcode) && !isTotalOrAverage(row);
}

/** Once rows are expanded, a member can stand under several others: its path tells them apart. */
function keyOf({ path, hostcode = "" }: GridRow): string {
  const items = decodePath(path) ?? [hostcode];
  return items.map((item) => (typeof item === "string" ? item : item.hostCode)).join("\n");
}
