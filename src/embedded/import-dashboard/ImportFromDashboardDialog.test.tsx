import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { ImportFromDashboardDialog } from "./ImportFromDashboardDialog.tsx";
import { ImportStateProvider } from "./ImportStateProvider.tsx";

const texts = await loadEmbeddedTexts("english");

afterEach(() => vi.unstubAllGlobals());

/** Opens the dialog. `details` is the server's description of the other dashboard. */
function open(details: object) {
  vi.stubGlobal("fetch", async () => Response.json(details));
  return render(
    <EmbeddedTextsProvider texts={texts}>
      <ImportStateProvider dashboardId={4}>
        <ImportFromDashboardDialog handlerPromise={new Promise(() => {})} />
      </ImportStateProvider>
    </EmbeddedTextsProvider>,
  );
}

test("a widget without a title is listed by its type", async () => {
  await open({ widgets: [{ id: 1, title: null, widgetType: "image" }] });
  await expect.element(page.getByRole("button", { name: "image" })).toBeVisible();
});

test("filters for the same dimension are listed with their members or collection", async () => {
  const members = [{ value: "R1", name: "North" }, { value: "R2" }];
  const filterItems = [
    { keyDimText: "<em>Region</em>", members },
    { keyDimText: "Region", name: "", members: null, collection: { id: 3, name: "Coast" } },
    { keyDimText: "Region", displayText: "All but South" },
    { name: "<em>Region</em>", displayText: "Region: East", members: [] },
    { name: "Region", displayText: "Region: ", members: [] },
  ];
  const { container } = await open({ filterItems });
  await expect.poll(() => page.getByRole("checkbox", { name: "Region" }).elements().length).toBe(5);
  const rows = [...container.querySelectorAll(".filter-item")].map((row) => row.textContent);
  expect(rows).toEqual([
    "RegionNorth",
    "RegionCoast",
    "RegionAll but South",
    "RegionEast",
    "Region",
  ]);
});
