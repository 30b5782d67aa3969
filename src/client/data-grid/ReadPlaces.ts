import type { Position } from "../../shared/grid-cells/CellScroller.ts";
import type { DataGridLayout } from "./layout.ts";
import { isSummaryRow, MORE_ROWS } from "./rows/listRows.ts";
import { ROW_HEIGHT } from "./sizes.ts";

/** Where a list was left: so far below this member, the last one that begins above what is in view. */
export interface ReadPlace {
  readonly member: string;
  /** Its place among the members. In another order, all begins anew. */
  readonly index: number;
  readonly belowPx: number;
  readonly scrollLeft: number;
}

/**
 * Where a grid goes on when it shows a list again: after those below one of its members, or after a chart of
 * the same. What the browser's history keeps of it counts also for the next opening of the dashboard.
 */
export class ReadPlaces {
  /** By the grid's id and the first member of each list. */
  readonly #places: Map<string, ReadPlace>;
  readonly #id: number;
  /** Where the server has led to, or else the start. Tomorrow that may be elsewhere. */
  led: Position = { scrollLeft: 0, scrollTop: 0 };

  constructor(places: Map<string, ReadPlace> = new Map(), id = 0) {
    this.#places = places;
    this.#id = id;
  }

  keep(layout: DataGridLayout, { scrollLeft, scrollTop }: Position): void {
    const members = listMembers(layout);
    const index = members.findLastIndex(({ top }) => top <= scrollTop);
    const member = members[index];
    const isLed = scrollLeft === this.led.scrollLeft && scrollTop === this.led.scrollTop;
    if (isLed || !member) this.#places.delete(this.#keyOf(members));
    else {
      const belowPx = scrollTop - member.top;
      this.#places.set(this.#keyOf(members), { member: member.code, index, belowPx, scrollLeft });
    }
  }

  /** Rows that stood open below members may be closed by now, or the other way round. */
  find(layout: DataGridLayout): Position | undefined {
    const members = listMembers(layout);
    const place = this.#places.get(this.#keyOf(members));
    const [member, next] = place ? members.slice(place.index) : [];
    if (!place || member?.code !== place.member) return undefined;
    const end = next?.top ?? Number.POSITIVE_INFINITY;
    const scrollTop = Math.min(member.top + place.belowPx, end);
    return { scrollLeft: place.scrollLeft, scrollTop };
  }

  forget(): void {
    for (const key of this.#places.keys()) {
      if (key.startsWith(`${this.#id} `)) this.#places.delete(key);
    }
  }

  #keyOf([first]: readonly PlacedMember[]): string {
    return `${this.#id} ${first?.code ?? ""}`;
  }
}

interface PlacedMember {
  readonly code: string;
  readonly top: number;
}

/** Those of the first level. Rows that sum up the others or ask for more of them give way to those. */
function listMembers({ rows }: DataGridLayout): readonly PlacedMember[] {
  return rows.main.flatMap((row, index) => {
    const { groupBy = 1, hostcode, member = "", rowId, rowType = "" } = row;
    if (groupBy > 1 || MORE_ROWS.includes(rowType) || isSummaryRow(row)) return [];
    return [{ code: hostcode ?? rowId ?? member, top: index * ROW_HEIGHT }];
  });
}
