import { expect, test } from "vitest";
import type { Dashboard } from "./Dashboard.ts";
import { encodeWidgetParameters } from "./DashboardState.ts";
import { markTrailSaved, requestsToRestoreState, type Trail } from "./trail.ts";

const steps = (...codes: string[]) => [
  { id: 1, downLevels: codes.map((hostCode) => ({ hostCode })) },
];
const serverChange = (...codes: string[]) => ({
  fields: { action: "update", widgetId: 1 },
  steps: steps(...codes),
});
const OPENED = { fields: { action: "open", id: "opened" }, steps: [] };
const EXPLORED = { fields: { action: "spawn", id: "opened", widgetId: 1 }, steps: [] };
const SAVED = { widgets: encodeWidgetParameters(steps("A")) };

/** The user has taken the steps "A" and "B". The saved dashboard contains only "A". */
test.each<[string, Trail, id: string | undefined, expected: readonly string[]]>([
  ["a dashboard that was just opened", [], undefined, ["open opened", "update AB"]],
  [
    "a dashboard with a change that only the server stores",
    [OPENED, serverChange("A")],
    undefined,
    ["open opened", "update A", "update AB"],
  ],
  ["an explored dashboard", [EXPLORED], undefined, ["spawn opened", "update AB"]],
  ["a saved dashboard", [], "opened", ["open opened", "update B"]],
  ["a dashboard that was saved as a copy", [], "copy", ["open copy", "update B"]],
  [
    "an explored dashboard that was saved",
    markTrailSaved([EXPLORED, serverChange("A")]),
    "copy",
    ["open copy", "update B"],
  ],
  [
    "a saved dashboard with a later change that only the server stores",
    [...markTrailSaved([EXPLORED, serverChange("A")]), serverChange("A", "B")],
    "copy",
    ["open copy", "update B", "update B"],
  ],
])("the right requests restore %s", (_, trail, savedId, expected) => {
  const description = { id: savedId ?? "opened" };
  const dashboard = {
    description,
    openedId: "opened",
    saved: savedId && SAVED,
    trail,
  } as Dashboard;
  const way = requestsToRestoreState(dashboard, serverChange("A", "B"));
  const summaries = way.map(({ fields: { action, id }, steps: [step] }) =>
    [action, id ?? step?.downLevels?.map(({ hostCode }) => hostCode).join("")].join(" "),
  );
  expect(summaries).toEqual(expected);
});
