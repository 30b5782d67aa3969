import { expect, test } from "vitest";
import type { Dashboard } from "./Dashboard.ts";
import { encodeParameters } from "./DashboardState.ts";
import { markTrailSaved, requestsToRestoreState, type Trail } from "./trail.ts";

const steps = (...codes: string[]) => [
  { id: 1, downLevels: codes.map((hostCode) => ({ hostCode })) },
];
const kept = (...codes: string[]) => ({
  fields: { action: "update", widgetId: 1 },
  steps: steps(...codes),
});
const OPENED = { fields: { action: "open", id: "opened" }, steps: [] };
const SPAWNED = { fields: { action: "spawn", id: "opened", widgetId: 1 }, steps: [] };
const SAVED = { widgets: encodeParameters(steps("A")) };

/** The user always takes the steps "A" and "B". The saved dashboard contains only "A". */
test.each<[string, Trail, id: string | undefined, asked: readonly string[]]>([
  ["what was just opened", [], undefined, ["open opened", "update AB"]],
  [
    "what only the server keeps",
    [OPENED, kept("A")],
    undefined,
    ["open opened", "update A", "update AB"],
  ],
  ["what is explored", [SPAWNED], undefined, ["spawn opened", "update AB"]],
  ["what was saved in its own place", [], "opened", ["open opened", "update B"]],
  ["what was saved as a copy", [], "copy", ["open copy", "update B"]],
  [
    "what was explored, and saved",
    markTrailSaved([SPAWNED, kept("A")]),
    "copy",
    ["open copy", "update B"],
  ],
  [
    "what only the server keeps since it was saved",
    [...markTrailSaved([SPAWNED, kept("A")]), kept("A", "B")],
    "copy",
    ["open copy", "update B", "update B"],
  ],
])("the way back to %s", (_, trail, savedId, expected) => {
  const description = { id: savedId ?? "opened" };
  const dashboard = {
    description,
    openedId: "opened",
    saved: savedId && SAVED,
    trail,
  } as Dashboard;
  const way = requestsToRestoreState(dashboard, kept("A", "B"));
  const told = way.map(({ fields: { action, id }, steps: [step] }) =>
    [action, id ?? step?.downLevels?.map(({ hostCode }) => hostCode).join("")].join(" "),
  );
  expect(told).toEqual(expected);
});
