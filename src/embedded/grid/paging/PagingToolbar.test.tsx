import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import type { HandlerRequest } from "../../widget/WidgetRequestQueue.ts";
import { GridWidget } from "../GridWidget.ts";
import { PagingToolbar } from "./PagingToolbar.tsx";

test("one number after the other can be typed, and leads to its page with Enter alone", async () => {
  const paging = { currentPage: 1, totalPages: 6, pageSize: 100, totalRecords: 550 };
  const properties = { showGridToolbar: true };
  const sent: HandlerRequest[] = [];
  const grid = new GridWidget({
    widgetRecord: new ViewerRecord({ id: 1, properties, swapGrid: { records: [], paging } }),
    widgetId: 1,
    async getDataHandlerData(request) {
      sent.push(request);
      return { swapGrid: { records: [] } };
    },
    updateWidget: () => undefined,
    invokeApi: () => undefined,
  });
  await render(
    <EmbeddedTextsProvider texts={await loadEmbeddedTexts("english")}>
      <PagingToolbar grid={grid} onTurn={() => undefined} />
    </EmbeddedTextsProvider>,
  );
  const field = page.getByRole("textbox", { name: "Page" });
  await field.click();
  for (const [typed, shown] of [["3"], ["5"], ["9", "5"], ["2"]] as const) {
    await userEvent.keyboard(`${typed}{Enter}`);
    await expect.element(field).toHaveValue(shown ?? typed);
  }
  await userEvent.keyboard("4{Tab}");
  await expect.element(field).toHaveValue("2");
  expect(sent.map(({ NewGridPage }) => NewGridPage)).toEqual([3, 5, 2]);
});
