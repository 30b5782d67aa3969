import { expect, test } from "vitest";
import { openGrid } from "../../../src/embedded/host/viewerFixture.ts";
import { DATA_SET } from "../../dataSets.ts";
import { toFields, toList } from "../../widgets/json.ts";

test("an answer has what the request was about, and null or nothing for all else", async () => {
  const page = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  const send = async (fields: Record<string, string>) => {
    const all = { SID: page.sid, widgetId: String(page.widgetId), ...fields };
    const response = await fetch("DataHandler.ashx", {
      method: "POST",
      body: new URLSearchParams(all),
    });
    return response.json();
  };
  expect(page.widgetId).toBeTypeOf("string");
  const [first, second] = page.widget.swapGrid.records;
  expect([first, second]).toEqual([
    expect.objectContaining({ dates: null }),
    expect.not.objectContaining({ dates: null }),
  ]);
  const action = "updateWidgetContext";
  const gridOf = async (fields: Record<string, string>) =>
    Object.keys(toFields((await send({ action, ...fields })).swapGrid));
  expect(await gridOf({ newGridPage: "2" })).toEqual(["records", "paging", "sortInfo"]);
  const sort = '[{"property":"member","direction":"ASC"}]';
  expect(await gridOf({ newGridPage: "1", sort })).toEqual(["records", "paging", "sortInfo"]);
  const whole = ["columns", "records", "paging", "sortInfo", "rowTotals"];
  expect(await gridOf({ sort })).toEqual(whole);
  expect(await gridOf({ addedColumnType: "average", dataIndex: "this_1" })).toEqual(whole);
  expect(await send({ action, properties: '{"hideGridTotals":true}' })).toMatchObject({
    properties: { hideGridTotals: true },
    swapGrid: {},
  });
  const code = String(second?.encodedHostcode);
  expect(await gridOf({ newlyCheckedMembers: JSON.stringify({ [code]: {} }) })).toEqual([
    "rowTotals",
  ]);
  expect(await send({ action: "collapserow", pathsToUpdateTrackingOn: "[]" })).toBeNull();
  const list = await (await fetch("/api/quickactions/list")).json();
  expect(toFields(toList(list.quickActions)[0]).subKey).toBeNull();
});
