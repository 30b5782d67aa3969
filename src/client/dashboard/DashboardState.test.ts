import { expect, test } from "vitest";
import { stepsSinceSaved } from "./DashboardState.ts";

const [into, deeper, later] = [{ hostCode: "R-2" }, { hostCode: "S-1" }, { isUplevel: true }];
const saved = [{ id: 1, downLevels: [into, deeper] }];

test.each([
  ["a new step", { downLevels: [into, deeper, later] }, { downLevels: [later] }],
  ["a saved step that was removed", { downLevels: [into] }, { clearSavedDownlevels: true }],
  [
    "a saved step that was changed",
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
] as const)(
  "a request for a saved dashboard only contains what the user has changed since: %s",
  (_, present, expected) => {
    const untouched = { id: 2, downLevels: [into] };
    const entry = { id: 1, ...present };
    expect(stepsSinceSaved(saved, [entry, untouched])).toEqual([
      { ...entry, ...expected },
      untouched,
    ]);
  },
);
