import { expect, test } from "vitest";
import { arrangeTiles } from "./arrangeTiles.ts";
import type { Entry } from "./entries.ts";

const entries = Array.from({ length: 20 }, (_, index) => ({ isFolder: index < 10 }) as Entry);

test.each([
  // A small phone, a phone and a tablet. Then, the larger two with text of twice the size.
  { widthPx: 288, remPx: 16, folders: 1, dashboards: 2 },
  { widthPx: 358, remPx: 16, folders: 2, dashboards: 2 },
  { widthPx: 720, remPx: 16, folders: 3, dashboards: 3 },
  { widthPx: 358, remPx: 32, folders: 1, dashboards: 1 },
  { widthPx: 720, remPx: 32, folders: 2, dashboards: 2 },
])(
  "a list of $widthPx px with text of $remPx px has $folders folders or $dashboards dashboards in a row",
  ({ folders, dashboards, ...room }) => {
    const { rows, gapPx } = arrangeTiles(entries, "grid", room);
    expect(rows[0]?.entries).toHaveLength(folders);
    expect(rows.find((row) => !row.entries[0]?.isFolder)?.entries).toHaveLength(dashboards);
    for (const { entries: side, tileWidthPx } of rows) {
      expect(side.length * (tileWidthPx + gapPx) - gapPx).toBeLessThanOrEqual(room.widthPx);
    }
  },
);
