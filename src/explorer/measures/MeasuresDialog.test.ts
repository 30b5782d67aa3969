import { expect, test } from "vitest";
import { startClient } from "../../../tests/startClient.ts";
import { routeTo } from "../../app/links/Links.ts";
import type { JsonObject } from "../../core/json.ts";
import { settle } from "../../dashboard/dashboardFixture.ts";
import { displayTextOf, type MeasureEntry } from "./entries.ts";
import { MeasuresDialog } from "./MeasuresDialog.ts";

/** Sales, Plan and Plan reached by region, in columns. */
const REGIONS = 1;
const OVERVIEW = "/Published/Sales+Overview";

/** The measures of a widget, opened from its card. */
async function openMeasures({ path = OVERVIEW, id = REGIONS, features = {} } = {}) {
  const started = await startClient();
  const { app, server } = started;
  app.features.flags = { ...app.features.flags, ...features };
  app.routes.go(routeTo({ path }));
  await settle();
  const dashboard = app.dashboards.current;
  const widget = dashboard?.widgets.find((each) => each.id === id);
  if (!dashboard || !widget) throw new Error(`There is no widget ${id}.`);
  server.forgetRequests();
  const open = () => {
    dashboard.interaction.openWidgetCard(widget, { x: 0, y: 0 });
    const card = dashboard.interaction.widgetCard;
    card?.openMeasures();
    if (card?.panel.page instanceof MeasuresDialog) return card.panel.page;
    throw new Error("The measures did not open.");
  };
  const updates = () => server.requestsFor("dashboard/update").map(({ fields }) => fields);
  const rows = (dialog: MeasuresDialog) => dialog.groups.flatMap((group) => group.rows);
  const names = (dialog: MeasuresDialog) =>
    rows(dialog).map((row) => `${row.isHidden ? "-" : ""}${displayTextOf(row, app.texts)}`);
  const find = (dialog: MeasuresDialog, name: string): MeasureEntry => {
    const row = rows(dialog).find((each) => displayTextOf(each, app.texts) === name);
    if (!row) throw new Error(`There is no ${name}.`);
    return row;
  };
  return { ...started, dashboard, widget, dialog: open(), open, updates, names, find };
}

const toList = (list: unknown) => list as JsonObject[];

/** What requests tell of the widget. */
function parameterOf(fields: JsonObject | undefined, id = REGIONS): JsonObject {
  const entries = JSON.parse(decodeURIComponent(String(fields?.widgets ?? "[]")));
  return entries.find((entry: JsonObject) => entry.id === id) ?? {};
}

test("a hidden measure is sent when it is shown again, and applied with one request", async () => {
  const { dashboard, dialog, find, names, updates, widget } = await openMeasures();
  expect(names(dialog)).toEqual(["Sales", "Plan", "Plan reached"]);
  expect(updates()).toEqual([]);

  await dialog.toggle(find(dialog, "Plan"));
  await dialog.toggle(find(dialog, "Sales"));
  await dialog.toggle(find(dialog, "Plan"));
  expect(names(dialog)).toEqual(["-Sales", "Plan", "Plan reached"]);
  const previews = updates();
  expect(previews.map((fields) => fields.subAction)).toEqual(Array(3).fill("setMeasures"));
  expect(previews[0]?.newVisibleMeasure).toBe("");
  expect(JSON.parse(previews[2]?.newVisibleMeasure ?? "")).toMatchObject({ measureId: 2 });
  const seriesOf = () => toList(widget.chart?.series).map(({ name }) => name);
  expect(seriesOf()).toEqual(["Sales", "Plan", "Plan reached"]);

  await dialog.panel.apply();
  expect(seriesOf()).toEqual(["Plan", "Plan reached"]);
  const applied = updates().slice(3);
  expect(applied).toHaveLength(1);
  expect(applied[0]).toMatchObject({ widgetId: "1" });
  expect(applied[0]).not.toHaveProperty("subAction");
  expect(dialog.panel.isOpen).toBe(false);

  await dashboard.update(widget);
  const [step] = toList(parameterOf(updates().at(-1)).downLevels);
  expect(step?.measures).toMatchObject([
    { type: "measure", measureId: 1, isHidden: true },
    { measureId: 2, isHidden: false },
    { measureId: 4 },
  ]);
});
