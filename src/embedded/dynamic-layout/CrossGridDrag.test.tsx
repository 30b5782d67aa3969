import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { AppState } from "../host/AppState.tsx";
import type { HostApi } from "../host/HostApi.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DynamicLayout } from "./DynamicLayout.tsx";

const texts = await loadEmbeddedTexts("english");

function place(x: number, y: number, width: number, height: number) {
  const cells = { position: { x, y }, size: { width, height } };
  return ["desktop", "tablet"].map((breakpointName) => ({ breakpointName, ...cells }));
}

/** Shows a dashboard with one widget, and with a tab group that contains another one. */
async function showDashboard(canBePlacedInTabGroup = true, scale = 1, name = "desktop") {
  const configs = [{ name, breakpoint: 0, cols: 12, rowHeight: 30 }];
  const host = {
    updateWidgetLayout: vi.fn(),
    fromTabToTab: vi.fn(),
    fromTabToDesktop: vi.fn(),
    fromDesktopToTab: vi.fn(),
    setGridLines(isShown: boolean, grid: HTMLElement) {
      grid.toggleAttribute("data-lines", isShown);
    },
  };
  const movable = { isDraggable: true, canBePlacedInTabGroup };
  const grid = (widgets: React.ComponentProps<typeof DynamicLayout>["widgets"]) => (
    <div className="dynamic-wrapper" style={{ position: "relative", blockSize: "100%" }}>
      <AppState hostApi={host as HostApi}>
        <DynamicLayout breakpointConfigs={configs} widgets={widgets} />
      </AppState>
    </div>
  );
  const inTab = grid([
    {
      ...movable,
      key: "2",
      title: "Margin",
      renderable: <p>Margin</p>,
      layouts: place(0, 0, 4, 3),
    },
  ]);
  const tabGroup = (
    <div className="tab-widget" id="tabs">
      <p>Tabs</p>
      <div className="tabcontainer" style={{ blockSize: 200 }}>
        {inTab}
      </div>
    </div>
  );
  await page.viewport(1100, 800);
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <div style={{ inlineSize: 1003.6, blockSize: 700, scale, transformOrigin: "0 0" }}>
        {grid([
          {
            ...movable,
            key: "1",
            title: "Sales",
            renderable: <p>Sales</p>,
            layouts: place(0, 0, 3, 3),
          },
          { ...movable, key: "3", renderable: tabGroup, layouts: place(0, 4, 12, 10) },
        ])}
      </div>
    </EmbeddedTextsProvider>,
  );
  await expect.element(page.getByText("Margin")).toBeVisible();
  const { setGridLines: _, ...moves } = host;
  const told = () =>
    Object.entries(moves).flatMap(([name, { mock }]) => mock.calls.map(() => name));
  return { host, told };
}

/** Presses a widget 10 px from its corner, and moves it by this distance. */
async function drag(text: string, [x, y]: readonly [number, number]) {
  const finger = hand.fingerOn(page.getByText(text).first().element());
  await finger.press([10, 10]);
  if (x !== 0 || y !== 0) {
    await finger.move([20, 20]);
    await finger.move([10 + x, 10 + y]);
  }
  return finger;
}

/** Finds the id of the pointer that drags the cell. Browsers use another one each time. */
function heldPointer(): number {
  const cell = document.querySelector(".embedded-draggable-dragging");
  const ids = Array.from({ length: 1000 }, (_, id) => id);
  return ids.find((id) => cell?.hasPointerCapture(id)) ?? -1;
}

const ghost = () => document.querySelector<HTMLElement>(".dragger");

test.each([
  ["normal page", 1, "desktop"],
  ["page scaled by 1.5", 1.5, "desktop"],
  ["small screen", 1, "tablet"],
])(
  "over another grid, a ghost shows the size that the widget would have there: %s",
  async (_, scale, name) => {
    const { host, told } = await showDashboard(true, scale, name);
    const { left, top } = page.getByText("Margin").element().getBoundingClientRect();
    const finger = await drag("Margin", [200, -150]);
    const rect = ghost()?.getBoundingClientRect();
    expect([rect?.width, rect?.height]).toEqual([336 * scale, 90 * scale]);
    expect(Math.abs((rect?.left ?? 0) - (left + 200))).toBeLessThan(2);
    expect(Math.abs((rect?.top ?? 0) - (top - 150))).toBeLessThan(20 * scale);
    expect(getComputedStyle(ghost() as Element).visibility).toBe("visible");
    const [root] = document.querySelectorAll(".embedded-grid-layout-parent");
    expect(root?.hasAttribute("data-lines")).toBe(true);
    await finger.lift();
    expect(document.querySelector("[data-lines]")).toBeNull();
    expect(ghost()).toBeNull();
    expect(told()).toEqual(["fromTabToDesktop"]);
    expect(host.fromTabToDesktop.mock.calls[0]?.[0]).toBe(document.querySelector(".tabcontainer"));
  },
);

test("if the browser cancels a drag over another grid, the widget stays in its own", async () => {
  const { told } = await showDashboard();
  const finger = await drag("Margin", [200, -150]);
  window.dispatchEvent(new PointerEvent("pointercancel", { pointerId: heldPointer() }));
  await finger.lift();
  expect(told()).toEqual(["updateWidgetLayout"]);
  expect(ghost()).toBeNull();
});

test("dragging a tab group shows no ghost", async () => {
  await showDashboard();
  const finger = await drag("Tabs", [30, 60]);
  expect(getComputedStyle(ghost() as Element).visibility).toBe("hidden");
  await finger.lift();
});

test.each([
  ["within the dashboard's grid", "Sales", [300, 0], true, ["updateWidgetLayout"]],
  ["within a tab", "Margin", [300, 0], true, ["updateWidgetLayout"]],
  ["into a tab", "Sales", [20, 200], true, ["fromDesktopToTab"]],
  [
    "into a tab, which the widget must not enter",
    "Sales",
    [20, 200],
    false,
    ["updateWidgetLayout"],
  ],
  ["with a whole tab group", "Tabs", [30, 60], true, ["updateWidgetLayout"]],
  ["none, because the widget was not moved", "Sales", [0, 0], true, []],
] as const)(
  "a drag calls the matching function of the page: %s",
  async (_, text, way, mayEnterTabs, reports) => {
    const { told } = await showDashboard(mayEnterTabs);
    await (await drag(text, way)).lift();
    expect(told()).toEqual(reports);
    expect(ghost()).toBeNull();
  },
);
