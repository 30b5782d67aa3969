import type { ViewMode } from "../Catalogue.ts";
import type { Entry } from "./entries.ts";

/** The width of the list, and the size of the user's text. */
export interface ListSize {
  readonly widthPx: number;
  readonly remPx: number;
}

/** A row of folders or dashboards, which all have the same size. */
export interface TileRow {
  readonly entries: readonly Entry[];
  readonly tileWidthPx: number;
  /** The height of the tiles, without the gap below them. */
  readonly heightPx: number;
}

export interface TileRows {
  readonly rows: readonly TileRow[];
  readonly gapPx: number;
}

const GAP_PX = 16;
const LIST_GAP_PX = 4;
const MIN_TILE_REM = 12.5;
/**
 * On a phone, two tiles share a row if they are at least this wide. Most words then fit beside the icon of a
 * folder, or below the image of a dashboard.
 */
const MIN_PAIRED_FOLDER_REM = 9.5;
const MIN_PAIRED_DASHBOARD_REM = 8;
/** The height of an image as a share of its width. */
const IMAGE_HEIGHT_SHARE = 0.625;
const TITLE_REM = 2.75;
/** The height of the note below the name, such as the folder of a dashboard. */
const NOTE_REM = 1;
/** The height of a folder: two lines of text, and the space around them. */
const FOLDER_REM = 2.25;
const FOLDER_SPACE_PX = 20;
/**
 * In a list with one entry per row, a row is as high as its image, or as two lines of text if these are
 * higher. On narrow screens, the height for large text is limited to a share of the width.
 */
const LIST_IMAGE_PX = 60;
const LIST_TITLE_REM = 2.6;
const LIST_TITLE_SHARE = 0.2;

/**
 * Arranges folders and dashboards in rows. The "grid" has several columns, with the folders first. The "list"
 * has one entry per row.
 */
export function arrangeTiles(
  entries: readonly Entry[],
  viewMode: ViewMode,
  listSize: ListSize,
): TileRows {
  const { widthPx, remPx } = listSize;
  if (viewMode === "list") {
    const titlePx = Math.min(LIST_TITLE_REM * remPx, LIST_TITLE_SHARE * widthPx);
    const notePx = entries.some(({ note }) => note) ? NOTE_REM * remPx : 0;
    const heightPx = Math.max(LIST_IMAGE_PX, titlePx + notePx);
    const line = { columns: 1, tileWidthPx: widthPx, heightPx };
    return { rows: splitIntoRows(entries, line), gapPx: LIST_GAP_PX };
  }
  const folders = entries.filter(({ isFolder }) => isFolder);
  const dashboards = entries.filter(({ isFolder }) => !isFolder);
  const folder = fitTile(listSize, MIN_PAIRED_FOLDER_REM);
  const dashboard = fitTile(listSize, MIN_PAIRED_DASHBOARD_REM);
  const textRem = dashboards.some(({ note }) => note) ? TITLE_REM + NOTE_REM : TITLE_REM;
  const dashboardHeightPx = dashboard.tileWidthPx * IMAGE_HEIGHT_SHARE + textRem * remPx;
  const rows = [
    ...splitIntoRows(folders, { ...folder, heightPx: FOLDER_REM * remPx + FOLDER_SPACE_PX }),
    ...splitIntoRows(dashboards, { ...dashboard, heightPx: dashboardHeightPx }),
  ];
  return { rows, gapPx: GAP_PX };
}

function fitTile({ widthPx, remPx }: ListSize, minPairedRem: number) {
  const fitting = (rem: number) => Math.floor((widthPx + GAP_PX) / (rem * remPx + GAP_PX));
  const columns = Math.max(1, Math.min(2, fitting(minPairedRem)), fitting(MIN_TILE_REM));
  return { columns, tileWidthPx: Math.floor((widthPx - GAP_PX * (columns - 1)) / columns) };
}

interface TileFormat {
  readonly columns: number;
  readonly tileWidthPx: number;
  readonly heightPx: number;
}

function splitIntoRows(
  entries: readonly Entry[],
  { columns, tileWidthPx, heightPx }: TileFormat,
): TileRow[] {
  return Array.from({ length: Math.ceil(entries.length / columns) }, (_, index) => ({
    entries: entries.slice(index * columns, (index + 1) * columns),
    tileWidthPx,
    heightPx,
  }));
}
