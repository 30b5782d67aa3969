import { expect, test } from "vitest";
import { stepsSinceSaved } from "./DashboardState.ts";

const [into, deeper, later] = [{ hostCode: "R-2" }, { hostCode: "S-1" }, { isUplevel: true }];
const saved = [{ id: 1, downLevels: [into, deeper] }];

test.each([
  ["one more step", { downLevels: [into, deeper, later] }, { downLevels: [later] }],
  ["a saved step taken back", { downLevels: [into] }, { clearSavedDownlevels: true }],
  [
    "a saved step changed",
    { downLevels: [into, { ...deeper, hostCode: "S-2" }] },
    { clearSavedDownlevels: true },
  ],
  ["a cleared path", { clearSavedDownlevels: true, downLevels: [later] }, {}],
  [
    "a path that was cleared before saving",
    { clearSavedDownlevels: true, downLevels: [into, deeper, later] },
    {},
  ],
  ["another mode", { mode: "grid", downLevels: [into, deeper] }, { downLevels: [] }],
] as const)("what leads from a saved widget to the present one: %s", (_, present, expected) => {
  const untouched = { id: 2, downLevels: [into] };
  const entry = { id: 1, ...present };
  expect(stepsSinceSaved(saved, [entry, untouched])).toEqual([
    { ...entry, ...expected },
    untouched,
  ]);
});
