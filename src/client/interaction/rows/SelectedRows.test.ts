import { expect, test } from "vitest";
import { startClient } from "../../../../tests/startClient.ts";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";

const AT = { x: 0, y: 0 };

/** Opens a grid of regions. They can be expanded to their stores, and the stores to departments. */
async function openRegions() {
  const started = await startClient();
  const { app, server } = started;
  const find = () => {
    const { current: dashboard } = app.dashboards;
    const widget = dashboard?.widgets.find(({ id }) => id === 1);
    if (!dashboard || !widget) throw new Error("The dashboard did not open.");
    const grid = dashboard.contentOf(widget, GridContent);
    return { dashboard, widget, grid };
  };
  await app.dashboards.showDashboard("&dashboard=Linked Widgets", { addsHistoryEntry: true });
  await waitForAnswers();
  const choice = () => find().dashboard.interaction.selection;
  const rowOf = (name: string) => {
    const row = find().grid.rows.main.find((each) => Object.values(each).includes(name));
    if (!row) throw new Error(`There is no row ${name}.`);
    return row;
  };
  return {
    ...started,
    find,
    choice,
    choose: (...names: readonly string[]) => {
      const [first = "", ...others] = names;
      find().grid.onRowLongPress(rowOf(first));
      for (const name of others) find().grid.onRowTap(rowOf(name), AT);
    },
    actions: () => choice()?.actions.map(({ id, isDisabled }) => (isDisabled ? `no ${id}` : id)),
    run: async (id: string) => {
      const action = choice()?.actions.find((each) => each.id === id);
      if (!action) throw new Error(`There is no ${id}.`);
      action.run();
      await waitForAnswers();
    },
    expanded: () => find().grid.rows.main.flatMap((row) => (row.isExpanded ? row.member : [])),
    requests: () =>
      server.requestsFor("dashboard/update").map(({ fields }) => {
        const parameters = JSON.parse(decodeURIComponent(fields.widgets ?? "[]"));
        return { ...fields, own: parameters.find((entry: { id: number }) => entry.id === 1) };
      }),
  };
}

test("several rows of the first level can be drilled into at once", async () => {
  const { choice, choose, find, requests, run } = await openRegions();
  choose("Benelux", "France");
  expect([choice()?.title, choice()?.countText]).toEqual([find().widget.title, "(2)"]);
  await run("drillIntoSelections");
  const request = requests().at(-1);
  expect(request).toMatchObject({ changeBy: "true" });
  expect(request).not.toHaveProperty("widgetId");
  const [step] = request?.own.downLevels ?? [];
  expect(step).toMatchObject({
    keyDimension: { keyId: 1, dimensionId: 1, dimensionName: "Region", keyName: "Store" },
    keyId: 1,
    dimensionId: 1,
    dimensionName: "Region",
    keyName: "Store",
    hostCodes: ["R-2", "R-5"],
    members: [
      { hostCode: "R-2", description: "Benelux" },
      { hostCode: "R-5", description: "France" },
    ],
  });
  expect(step).not.toHaveProperty("memberDescription");
  expect(choice()).toBeUndefined();
  const names = find().grid.rows.main.map(({ member }) => member);
  expect(names).toEqual(expect.arrayContaining(["Antwerp", "Paris"]));
});

test("rows can be drilled into together only if they have the same parent", async () => {
  const { actions, choose, requests, run } = await openRegions();
  choose("Benelux", "France");
  await run("expandSelectedBtn");
  choose("Antwerp", "Paris");
  expect(actions()).toEqual(["no drillIntoSelections", "expandSelectedBtn"]);
  choose("Paris", "Rotterdam");
  expect(actions()).toEqual(["drillIntoSelections", "expandSelectedBtn"]);
  await run("drillIntoSelections");
  const [{ path }] = requests().at(-1)?.own.downLevels ?? [];
  expect(path).toEqual([
    { keyDim: expect.anything(), hostCodes: ["R-2"], memberDescription: "Benelux" },
    {
      keyDim: expect.anything(),
      hostCodes: expect.arrayContaining(["S-08"]),
      members: expect.arrayContaining([{ hostCode: "S-08", description: "Antwerp" }]),
    },
  ]);
});

test("selected rows expand with one request and collapse without any, and going back restores both", async () => {
  const { actions, app, choice, choose, device, expanded, requests, run } = await openRegions();
  const leaveAndReturn = async () => {
    app.routes.go("dashboards");
    await waitForAnswers();
    device.page.back();
    await waitForAnswers();
  };
  choose("Benelux");
  await run("expandSelectedBtn");
  choose("Benelux", "France", "Iberia");
  expect(actions()).toEqual(["drillIntoSelections", "expandSelectedBtn", "collapseSelectedBtn"]);
  const count = requests().length;
  await run("expandSelectedBtn");
  expect(requests()).toHaveLength(count + 1);
  expect(requests().at(-1)?.own.expandedHostCodes).toHaveLength(2);
  expect([choice(), expanded()]).toEqual([undefined, ["Benelux", "France", "Iberia"]]);
  await leaveAndReturn();
  expect(expanded()).toEqual(["Benelux", "France", "Iberia"]);
  choose("Benelux", "Iberia");
  const before = requests().length;
  await run("collapseSelectedBtn");
  expect([choice(), expanded(), requests().length]).toEqual([undefined, ["France"], before]);
  await leaveAndReturn();
  expect(expanded()).toEqual(["France"]);
});

test("after a failed drill or expansion, the rows are still selected", async () => {
  const { app, choice, choose, requests, run, server } = await openRegions();
  choose("Benelux", "France");
  for (const id of ["drillIntoSelections", "expandSelectedBtn"]) {
    server.fail("dashboard/update", { status: 500 });
    await run(id);
    expect([choice()?.count, app.messages.box]).toEqual([2, expect.anything()]);
    app.messages.closeBox("ok");
  }
  await run("drillIntoSelections");
  expect(requests().at(-1)?.own.downLevels).toHaveLength(1);
});

test("drilling into a single selected row also sends its name", async () => {
  const { choose, requests, run } = await openRegions();
  choose("Benelux");
  await run("drillIntoSelections");
  expect(requests().at(-1)?.own.downLevels).toMatchObject([
    { memberDescription: "Benelux", hostCodes: ["R-2"], members: [{ hostCode: "R-2" }] },
  ]);
});

test("while rows are selected, a tap opens no card, and clearing the selection enables all controls", async () => {
  const { choice, choose, find } = await openRegions();
  const { dashboard, grid, widget } = find();
  choose("Benelux", "France");
  expect(dashboard.interaction.lastCard).toBeUndefined();
  expect([choice()?.widget, dashboard.disabledActions.search]).toEqual([widget, true]);
  choice()?.clear();
  expect([choice(), grid.getSelectedRows(), dashboard.disabledActions]).toEqual([
    undefined,
    [],
    {},
  ]);
});

test("a row that the server focuses in another grid doesn't replace the selected rows", async () => {
  const { choice, choose, find } = await openRegions();
  choose("Benelux", "France");
  const { dashboard } = find();
  const other = dashboard.widgets.find(({ id }) => id !== 1);
  if (other) dashboard.events.fireEvent("gridrowselected", other, {}, true);
  expect(choice()?.count).toBe(2);
});
