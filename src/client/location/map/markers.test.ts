import { expect, test } from "vitest";
import { groupMarkersByTile } from "./markers.ts";

test("a marker is drawn on each tile that it touches, and selected pins cover the others", () => {
  const at = (longitude: number, latitude: number) => ({ longitude, latitude });
  const pins = [
    { hostCode: "focused", position: at(100, 100) },
    { hostCode: "chosen", position: at(100, 100) },
    { hostCode: "plain", position: at(100, 100) },
    { hostCode: "hidden", position: at(99, 100) },
    { hostCode: "rim", position: at(250, 100) },
  ];
  const shown = {
    pins,
    selected: new Set(["chosen"]),
    focused: "focused",
    userPosition: at(100, 600),
  };
  const tiles = groupMarkersByTile(shown, ({ longitude, latitude }) => ({
    x: longitude,
    y: latitude,
  }));
  expect(tiles.get("0 0")?.map(({ kind, x }) => [kind, x])).toEqual([
    ["pin", 100],
    ["pin", 250],
    ["chosen", 100],
    ["focused", 100],
  ]);
  expect(tiles.get("1 0")).toEqual([{ kind: "pin", x: -6, y: 100 }]);
  expect(tiles.get("0 2")).toEqual([{ kind: "here", x: 100, y: 88 }]);
});
