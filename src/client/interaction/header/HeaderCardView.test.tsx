import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { cardViews } from "../../app/cardViews.tsx";
import { chart, dashboard, startDashboards } from "../../dashboard/dashboardFixture.ts";
import { InteractionView } from "../InteractionView.tsx";
import "../../../shared/ui/design.css";

const MEMBERS = Array.from({ length: 30 }, (_, index) => ({ name: `Store ${index + 1}` }));

const HEADER = {
  id: "this",
  text: "<b>Sales</b>",
  dateSetupId: "d1",
  mobileMenuItems: [{ name: "last", displayName: "Last Year", dataIndex: "last_1" }],
};

async function show(filter: object) {
  await page.viewport(390, 844);
  const started = await startDashboards({ isPhone: true });
  const filters = [{ group: "date", dateSetupId: "d1", name: "Fruit.<em>Kind</em>", ...filter }];
  const widgets = [chart(1, { type: "multicomparative", filters })];
  const current = await started.open(dashboard({ widgets, isBuilder: true }));
  await render(
    <TextsProvider texts={started.app.texts}>
      <button type="button" style={{ position: "fixed", insetBlockStart: 100 }}>
        Header
      </button>
      <InteractionView interaction={current.interaction} views={cardViews} />
    </TextsProvider>,
  );
  const header = page.getByRole("button", { name: "Header" }).element();
  const [widget] = current.widgets;
  if (!widget) throw new Error("There is no widget.");
  current.events.fireEvent("headertap", widget, HEADER, header);
  await expect.element(page.getByRole("dialog", { name: "<b>Sales</b>" })).toBeVisible();
  return { ...started, header };
}

test("a changed switch is applied when the user taps beside the card", async () => {
  const { header, updates } = await show({ memberCount: 30, members: MEMBERS });
  expect(header.ariaExpanded).toBe("true");
  const apply = page.getByRole("button", { name: "Apply" });
  await expect.element(apply).not.toBeInTheDocument();
  await hand.tap(page.getByRole("switch", { name: "Last Year" }));
  await expect.element(apply).toBeVisible();
  await hand.tap([5, 5]);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  expect(header.ariaExpanded).toBeNull();
  expect(updates().filter(({ subAction }) => subAction === "applyGridSetup")).toHaveLength(1);
});

test.each([
  ['25 of 30 members and "more..."', { memberCount: 30, members: MEMBERS }, 26],
  ['all 21 members and "more..."', { memberCount: 21, members: MEMBERS.slice(9) }, 22],
  ["all 20 members", { memberCount: 20, members: MEMBERS.slice(10) }, 20],
  [
    "the server's text if no members are selected",
    { memberCount: 0, displayText: "None", members: MEMBERS },
    1,
  ],
])("a filter for dates shows %s", async (_, filter, count) => {
  await show(filter);
  expect(document.querySelectorAll(".pill")).toHaveLength(count);
  await expect.element(page.getByText("Fruit.Kind")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Edit Filters" })).toBeVisible();
});

test("if the server sends only some members of a filter, the card and the filter panel show that there are more", async () => {
  const members = MEMBERS.slice(20).map(({ name }) => ({ name, value: name }));
  const filter = { type: "filterWidget", keyId: 1, dimId: 1, memberCount: 18, members };
  const { server } = await show(filter);
  const pills = () => [...document.querySelectorAll(".pill")].map(({ textContent }) => textContent);
  const shown = [...members.map(({ name }) => name), "more..."];
  expect(pills()).toEqual(shown);
  await hand.tap(page.getByRole("button", { name: "Edit Filters" }));
  await expect.element(page.getByRole("dialog", { name: "Filters" })).toBeVisible();
  expect(pills()).toEqual(shown);
  server.fail("dashboard/getKeyDimMembers", { status: 500 });
  await hand.tap(page.getByRole("button", { name: "Fruit.Kind Store" }));
  await expect.element(page.getByRole("radio", { name: "Selected (18)" })).toBeInTheDocument();
});
