import { expect, test } from "vitest";
import { encodeBase64 } from "../../shared/core/base64.ts";
import { toList } from "../../shared/core/json.ts";
import { chart, dashboard, startDashboards, widgetOf } from "../dashboard/dashboardFixture.ts";
import type { FilterMember } from "./Filter.ts";

const answer = (...codes: string[]) => {
  const members = codes.map((value) => ({ value, name: value }));
  return dashboard({ widgets: [chart(1, { filters: [{ type: "filterWidget", members }] })] });
};

test("members in a widget's filters are decoded, except for codes that the client has sent", async () => {
  const { open, prepare } = await startDashboards();
  const current = await open(answer(encodeBase64("D-02")));
  const widget = widgetOf(current, 1);
  const codes = () => toList<FilterMember>(widget.filters?.[0]?.members).map(({ value }) => value);
  expect(codes()).toEqual(["D-02"]);

  // These codes look like base64, but must not be decoded.
  const chosen = { members: [{ value: "S001" }] };
  const dimension = { "1 1": [{ value: "S002" }], "1 2": ["S003"] };
  const downLevel = [
    { action: "applyselections", filterItem: chosen },
    { widgetFilters: { dimension }, dateSetupId: null },
    { path: ["S004", "S005"].map((code) => ({ keyDim: { keyId: 1 }, hostCodes: [code] })) },
    { hostCode: "S006" },
  ];
  const sent = ["S001", "S002", "S003", "S004", "S005", "S006"];
  prepare("update", answer(...sent, encodeBase64("D-07")));
  await current.update(widget, { downLevel });
  expect(codes()).toEqual([...sent, "D-07"]);
});

test("a dashboard opens although a filter contains null in place of a member", async () => {
  const { open } = await startDashboards();
  const members = [null, { value: encodeBase64("D-02"), name: "Garden" }];
  const filters = [{ type: "filterWidget", members }];
  const current = await open(dashboard({ widgets: [chart(1, { filters }), chart(2)] }));
  expect(widgetOf(current, 1).filters?.[0]?.members).toEqual([{ value: "D-02", name: "Garden" }]);
});
