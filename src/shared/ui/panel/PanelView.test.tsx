import { observable } from "mobx";
import { observer } from "mobx-react-lite";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { loadTexts } from "../../text/texts.ts";
import { FloatingLayersProvider } from "../floating/FloatingLayer.tsx";
import { FloatingLayers } from "../floating/FloatingLayers.ts";
import { SearchHeader } from "../headers/SearchHeader.ts";
import { SearchHeaderView } from "../headers/SearchHeaderView.tsx";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { TextsProvider } from "../TextsContext.tsx";
import { Figure, Figures } from "./Figures.tsx";
import { Panel } from "./Panel.ts";
import { ApplyCancelBar, PanelContent } from "./PanelParts.tsx";
import { PanelView } from "./PanelView.tsx";
import { usePanelPage } from "./panelPage.ts";
import { SettingRow } from "./SettingRow.tsx";
import "../design.css";

const texts = await loadTexts("english");
const TARGET_TOP = 100;
const LONG_PX = 2000;

const List = observer(function List({ height }: { height: number }) {
  const { onBack } = usePanelPage();
  return (
    <>
      <SimpleHeader title="Measures" onBack={onBack} />
      <PanelContent>
        <div style={{ height }}>List</div>
      </PanelContent>
      <ApplyCancelBar />
    </>
  );
});

/** Opens a card with two pages. The first one has changes that are not applied yet. */
async function openCard() {
  const sent: string[] = [];
  const layers = new FloatingLayers();
  const panel = new Panel({
    name: "info",
    isChanged: true,
    apply: () => sent.push("info") > 0,
  });
  const target = { x: 20, y: TARGET_TOP, width: 200, height: 44 };
  await render(
    <TextsProvider texts={texts}>
      <FloatingLayersProvider value={layers}>
        <PanelView panel={panel} label="Sales" target={target} itemId="card">
          {({ name }) =>
            name === "info" ? (
              <>
                <SimpleHeader title="Sales" />
                <SettingRow label="By" value="Region" onPress={() => undefined} />
                <SettingRow
                  label="Measures"
                  value="Plan"
                  onPress={() => panel.openPage({ name: "measures" })}
                />
              </>
            ) : (
              <List height={LONG_PX} />
            )
          }
        </PanelView>
      </FloatingLayersProvider>
    </TextsProvider>,
  );
  const box = () => document.querySelector("[data-item-id=card]")?.getBoundingClientRect();
  return { panel, layers, sent, box };
}

test("a card keeps its edge at the target while its pages change, and its buttons stay visible", async () => {
  const { panel, box } = await openCard();
  const opened = box();
  expect(opened?.top).toBe(TARGET_TOP + 44 + 4);
  panel.openPage({ name: "measures" });
  const apply = page.getByRole("button", { name: "Apply" });
  await expect.element(apply).toBeInViewport({ ratio: 0.99 });
  expect(box()?.top).toBe(opened?.top);
  expect(box()?.height).toBeGreaterThan(opened?.height ?? 0);
  expect(box()?.bottom).toBeLessThanOrEqual(innerHeight - 8);
});

test("a long name without spaces doesn't cut off the values of a card", async () => {
  await render(
    <TextsProvider texts={texts}>
      <PanelView
        panel={new Panel({ name: "info" })}
        label="Sales"
        target={{ x: 20, y: TARGET_TOP }}
      >
        {() => (
          <PanelContent isFocusable>
            <Figures title="">
              <Figure label={"Margin".repeat(9)} value="9,428,278" />
              <Figure label="Sales" value="3,421,555" />
            </Figures>
          </PanelContent>
        )}
      </PanelView>
    </TextsProvider>,
  );
  for (const value of ["9,428,278", "3,421,555"]) {
    await expect.element(page.getByText(value)).toBeInViewport({ ratio: 1 });
  }
});

test("the text copied from a card has all its figures, including those on buttons", async () => {
  const { container } = await render(
    <Figures>
      <Figure label="Sales:" value="3,421,555" />
      <Figure label="Passed:" value="3 of 4" onPress={() => undefined} />
    </Figures>,
  );
  getSelection()?.selectAllChildren(container);
  expect(String(getSelection()).trim()).toBe("Sales:\n3,421,555\nPassed:\n3 of 4");
});

test("the focus starts at the title, and returns to the row that opened the next page", async () => {
  await openCard();
  await expect.element(page.getByRole("heading", { name: "Sales" })).toHaveFocus();
  await userEvent.keyboard("{Tab}{Tab}{Enter}");
  await expect.element(page.getByRole("heading", { name: "Measures" })).toHaveFocus();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.element(page.getByRole("button", { name: "Back" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("button", { name: "Measures Plan" })).toHaveFocus();
});

test("the focus also starts at a title that turns into a search field", async () => {
  const header = new SearchHeader(() => texts, "Group By");
  await render(
    <TextsProvider texts={texts}>
      <PanelView panel={new Panel({ name: "groups" })} label="Group By">
        {() => <SearchHeaderView header={header} />}
      </PanelView>
    </TextsProvider>,
  );
  await expect.element(page.getByRole("heading", { name: "Group By" })).toHaveFocus();
});

test("the back gesture first ends the search, and then leaves the page", async () => {
  const layers = new FloatingLayers();
  const panel = new Panel({ name: "info" });
  panel.openPage({ name: "groups" });
  const header = new SearchHeader(() => texts, "Group By");
  await render(
    <TextsProvider texts={texts}>
      <FloatingLayersProvider value={layers}>
        <PanelView panel={panel} label="Sales">
          {({ name }) =>
            name === "groups" ? (
              <SearchHeaderView header={header} />
            ) : (
              <SimpleHeader title="Sales" />
            )
          }
        </PanelView>
      </FloatingLayersProvider>
    </TextsProvider>,
  );
  await hand.tap(page.getByRole("button", { name: "Search" }));
  await hand.type("pro");
  layers.dismissTopLayer?.();
  await expect.element(page.getByRole("button", { name: "Group By" })).toHaveFocus();
  layers.dismissTopLayer?.();
  await expect.element(page.getByRole("heading", { name: "Sales" })).toHaveFocus();
});

test.each([
  ["a tap beside the card", () => hand.tap([5, 5]), ["info"]],
  ["the Escape key", () => userEvent.keyboard("{Escape}"), ["info"]],
  ["leaving the page below", (layers: FloatingLayers) => layers.closeAll(), []],
])(
  "%s closes a card, and its changes are sent unless the page was left",
  async (_, act, expected) => {
    const { layers, sent } = await openCard();
    await act(layers);
    await expect.element(page.getByText("Region")).not.toBeInTheDocument();
    expect(sent).toEqual(expected);
  },
);

const Removable = observer(function Removable({ rows }: { rows: string[] }) {
  return rows.map((row) => (
    <button key={row} type="button" onClick={() => rows.splice(rows.indexOf(row), 1)}>
      {row}
    </button>
  ));
});

test("when the focused row is removed, the title gets the focus", async () => {
  const rows = observable(["Plan", "Sales"]);
  await render(
    <TextsProvider texts={texts}>
      <PanelView panel={new Panel({ name: "info" })} label="Measures">
        {() => (
          <>
            <SimpleHeader title="Measures" />
            <Removable rows={rows} />
          </>
        )}
      </PanelView>
    </TextsProvider>,
  );
  await page.getByRole("button", { name: "Plan" }).click();
  await expect.element(page.getByRole("heading", { name: "Measures" })).toHaveFocus();
});
