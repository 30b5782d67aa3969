import type { Look } from "./Catalogue.ts";
import type { Entry } from "./entries.ts";

/** How much room there is for entries, and how large the user's text is. */
export interface Room {
  readonly widthPx: number;
  readonly remPx: number;
}

/** Entries side by side, all of one size. */
interface TileRow {
  readonly entries: readonly Entry[];
  /** Without the space after it. */
  readonly heightPx: number;
}

export interface Tiles {
  readonly rows: readonly TileRow[];
  readonly tileWidthPx: number;
  readonly gapPx: number;
}

const GAP_PX = 16;
const LIST_GAP_PX = 4;
const MIN_TILE_REM = 12.5;
const MIN_COLUMNS = 2;
/** A picture's height as a share of its width. */
const PICTURE_SHARE = 0.625;
const TITLE_REM = 2.75;
const FOLDER_REM = 3.5;
const LINE_REM = 3.75;

/** Arranges entries in rows: pictures in columns with the folders before them, or one in a row. */
export function arrange(entries: readonly Entry[], look: Look, room: Room): Tiles {
  const { widthPx, remPx } = room;
  if (look === "list") {
    const rows = entries.map((entry) => ({ entries: [entry], heightPx: LINE_REM * remPx }));
    return { rows, tileWidthPx: widthPx, gapPx: LIST_GAP_PX };
  }
  const fitting = Math.floor((widthPx + GAP_PX) / (MIN_TILE_REM * remPx + GAP_PX));
  const columns = Math.max(MIN_COLUMNS, fitting);
  const tileWidthPx = Math.floor((widthPx - GAP_PX * (columns - 1)) / columns);
  const folders = entries.filter(({ isFolder }) => isFolder);
  const dashboards = entries.filter(({ isFolder }) => !isFolder);
  const rows = [
    ...cut(folders, columns, FOLDER_REM * remPx),
    ...cut(dashboards, columns, tileWidthPx * PICTURE_SHARE + TITLE_REM * remPx),
  ];
  return { rows, tileWidthPx, gapPx: GAP_PX };
}

function cut(entries: readonly Entry[], columns: number, heightPx: number): TileRow[] {
  return Array.from({ length: Math.ceil(entries.length / columns) }, (_, index) => ({
    entries: entries.slice(index * columns, (index + 1) * columns),
    heightPx,
  }));
}
