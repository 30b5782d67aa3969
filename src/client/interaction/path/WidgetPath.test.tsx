import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { Breadcrumbs } from "../../../shared/ui/headers/Breadcrumbs.tsx";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import { Widget } from "../../widgets/Widget.ts";
import { WidgetPath } from "./WidgetPath.tsx";
import "../../../shared/ui/design.css";

const texts = await loadTexts("english");
const bys = [{ keyId: 1, dimId: 3, displayText: "Region" }];

test.each([
  ["opens the dialog at once if there are no other commands", { viewBy: true }, []],
  ["is in a menu if there are other commands", { viewBy: true, clearMember: true }, ["View By"]],
])("the command to change the groups %s", async (_, menuOptions, commands) => {
  const host = createSampleHost(texts);
  const [keyDimension] = bys;
  const item = { isByPathItem: true, keyDimension, firstByMembersList: bys, menuOptions };
  const widget = new Widget({ id: 1, viewerPath: { viewerPathItems: [item] } });
  const tappedGroupBys: unknown[] = [];
  host.events.on("groupbytap", (_widget, _anchor, groupBys) => tappedGroupBys.push(groupBys));
  await render(
    <TextsProvider texts={texts}>
      <WidgetPath widget={widget} host={host} />
    </TextsProvider>,
  );
  await page.getByRole("button", { name: "Region" }).click();
  for (const name of commands) await page.getByText(name).click();
  expect(tappedGroupBys).toEqual([bys]);
});

test.each(["Not Cherry", "Not Cherry, Plum, Apple"])(
  'a narrow path with the text "%s" still shows the first excluded member',
  async (displayText) => {
    const members = displayText.slice("Not ".length).split(", ");
    const item = { group: "widget", displayText, isExclude: true, showInBreadcrumb: 1 };
    const filters = [{ ...item, members: members.map((name) => ({ name, value: name })) }];
    await render(
      <TextsProvider texts={texts}>
        <div style={{ inlineSize: 60 }}>
          <WidgetPath
            widget={new Widget({ id: 1, filters })}
            host={createSampleHost(texts, { newBreadcrumb: true })}
          />
        </div>
      </TextsProvider>,
    );
    const text = page.getByText("Cherry").element().firstChild as Text;
    const topOf = (start: number) => {
      const range = document.createRange();
      range.setStart(text, start);
      range.setEnd(text, start + 1);
      return range.getBoundingClientRect().top;
    };
    expect(topOf(text.data.indexOf("Cherry"))).toBe(topOf(0));
  },
);

test("the path keeps its height while drilling is disabled", async () => {
  const host = createSampleHost(texts);
  const [keyDimension] = bys;
  const item = { isByPathItem: true, keyDimension, menuOptions: { viewBy: true } };
  const widget = new Widget({ id: 1, viewerPath: { viewerPathItems: [item] } });
  const heights = [];
  for (const disabledActions of [{}, { drilling: true }] as const) {
    const { container, unmount } = await render(
      <TextsProvider texts={texts}>
        <WidgetPath widget={widget} host={{ ...host, disabledActions }} />
      </TextsProvider>,
    );
    heights.push(container.getBoundingClientRect().height);
    await unmount();
  }
  expect(heights[1]).toBe(heights[0]);
});

test("the path shows the beginning of a long name beside the next level", async () => {
  const name = "Stores that were opened or closed this year, as agreed in October. ".repeat(3);
  const items = [name, "Department"].map((text) => ({ id: text, text }));
  await page.viewport(390, 800);
  await render(<Breadcrumbs label="Sales" items={items} onPress={() => undefined} />);
  const start = page.getByRole("button", { name: "Stores" }).element().getBoundingClientRect();
  expect(start.left).toBeGreaterThanOrEqual(0);
  expect(start.width).toBeGreaterThan(200);
});

test.each([
  ["Department: Household goods and garden tools", "left"],
  ["القسم: الأدوات المنزلية وأدوات الحدائق والشرفات", "right"],
])("the path cuts off the end of a name only if there is no room: %s", async (name, side) => {
  const items = ["Store", name].map((text) => ({ id: text, text }));
  await page.viewport(390, 800);
  const path = (width: number) => (
    <div style={{ width }}>
      <Breadcrumbs label="Sales" items={items} onPress={() => undefined} />
    </div>
  );
  const { rerender } = await render(path(390));
  const text = page.getByText(name).element();
  expect(text.scrollWidth).toBe(text.clientWidth);
  await rerender(path(280));
  expect(text.scrollWidth).toBeGreaterThan(text.clientWidth);
  const range = new Range();
  range.setStart(text.firstChild as Text, 0);
  range.setEnd(text.firstChild as Text, 1);
  const first = range.getBoundingClientRect()[side as "left" | "right"];
  expect(first).toBeCloseTo(text.getBoundingClientRect()[side as "left" | "right"], 0);
});
