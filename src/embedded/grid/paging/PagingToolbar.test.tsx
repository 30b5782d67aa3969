import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import type { HandlerRequest } from "../../widget/WidgetRequestQueue.ts";
import { GridBody } from "../drawing/GridBody.tsx";
import { GridWidget } from "../GridWidget.ts";
import { PagingToolbar } from "./PagingToolbar.tsx";

async function showBar(paging: object) {
  const properties = { showGridToolbar: true };
  const sent: HandlerRequest[] = [];
  const grid = new GridWidget({
    widgetRecord: new ViewerRecord({ id: 1, properties, swapGrid: { records: [], paging } }),
    widgetId: 1,
    async sendRequest(request) {
      sent.push(request);
      return { swapGrid: { records: [] } };
    },
    updateWidget: () => undefined,
    invokeApi: () => undefined,
  });
  await render(
    <EmbeddedTextsProvider texts={await loadEmbeddedTexts("english")}>
      <PagingToolbar grid={grid} onPageChange={() => undefined} />
    </EmbeddedTextsProvider>,
  );
  return sent;
}

test.each([
  [{ pageSize: 100, totalRecords: 450 }, "401 to 450 of 450"],
  [{ pageSize: 100 }, "401 to of"],
])('with the page data %j, the toolbar shows "%s"', async (pageData, text) => {
  await showBar({ currentPage: 5, totalPages: 5, ...pageData });
  const read = () => document.querySelector(".paging-rows")?.textContent.trim().replace(/ +/g, " ");
  await expect.poll(read).toBe(text);
});

test("a page number opens its page after Enter, but not after Escape or Tab", async () => {
  const sent = await showBar({ currentPage: 1, totalPages: 6, pageSize: 100, totalRecords: 550 });
  const field = page.getByRole("textbox", { name: "Page" });
  await field.click();
  for (const [typed, shown] of [["3"], ["5"], ["9", "5"], ["2"]] as const) {
    await userEvent.keyboard(`${typed}{Enter}`);
    await expect.element(field).toHaveValue(shown ?? typed);
  }
  await userEvent.keyboard("4{Escape}");
  await expect.element(field).toHaveValue("2");
  await userEvent.keyboard("4{Tab}");
  await expect.element(field).toHaveValue("2");
  expect(sent.map(({ NewGridPage }) => NewGridPage)).toEqual([3, 5, 2]);
});

test("after the user has opened a page with the keyboard, the first member of this page is marked", async () => {
  const columns = {
    headerTrees: [{ id: "member" }],
    headerMap: { member: { dataIndex: "member", text: "Store", width: 120 } },
  };
  const answer = (currentPage: number) => {
    const records = [1, 2, 3].map((row) => ({ rowId: `${currentPage}/${row}`, leaf: true }));
    const named = records.map((record) => ({ ...record, member: `Store ${record.rowId}` }));
    const paging = { currentPage, totalPages: 2, pageSize: 3, totalRecords: 6 };
    return { swapGrid: { columns, paging, records: named } };
  };
  const properties = { showGridToolbar: true };
  const widgetRecord = new ViewerRecord({ id: 1, properties, ...answer(1) });
  const grid = new GridWidget({
    widgetRecord,
    widgetId: 1,
    sendRequest: async () => answer(2),
    updateWidget: (answer) => widgetRecord.apply(answer),
    invokeApi: () => undefined,
  });
  onTestFinished(grid.mount());
  await render(
    <EmbeddedTextsProvider texts={await loadEmbeddedTexts("english")}>
      <div className="widgetgrid-theme" style={{ width: 380, height: 400 }}>
        <GridBody grid={grid} />
      </div>
    </EmbeddedTextsProvider>,
  );
  await userEvent.click(page.getByText("Store 1/2"));
  await userEvent.click(page.getByRole("textbox", { name: "Page" }));
  await userEvent.keyboard("2{Enter}");
  await expect.element(page.getByText("Store 2/1")).toBeVisible();
  (document.querySelector(".widgetgrid-scroller") as HTMLElement).focus();
  await expect.poll(() => document.querySelector("[data-current]")?.textContent).toBe("Store 2/1");
});
