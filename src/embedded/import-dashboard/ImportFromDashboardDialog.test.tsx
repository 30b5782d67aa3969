import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { ImportFromDashboardDialog } from "./ImportFromDashboardDialog.tsx";
import { ImportStateProvider } from "./ImportStateProvider.tsx";

const texts = await loadEmbeddedTexts("english");

afterEach(() => vi.unstubAllGlobals());

test("filters about the same dimension can be told apart, however they come", async () => {
  const members = [{ value: "R1", name: "North" }, { value: "R2" }];
  const filterItems = [
    { keyDimText: "<em>Region</em>", members },
    { keyDimText: "Region", name: "", members: null, collection: { id: 3, name: "Coast" } },
    { keyDimText: "Region", displayText: "All but South" },
    { name: "Region", displayText: "Region: East", members: [] },
    { name: "Region", displayText: "Region: ", members: [] },
  ];
  vi.stubGlobal("fetch", async () => Response.json({ filterItems }));
  const { container } = await render(
    <EmbeddedTextsProvider texts={texts}>
      <ImportStateProvider dashboardId={4}>
        <ImportFromDashboardDialog handlerPromise={new Promise(() => {})} />
      </ImportStateProvider>
    </EmbeddedTextsProvider>,
  );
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
