import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { DateDisplayDialog } from "./DateDisplayDialog.tsx";

const texts = await loadEmbeddedTexts("english");

test("the weekday needs detailed dates but keeps its value, and a refused save keeps the input", async () => {
  const save = vi.fn<(...display: boolean[]) => unknown>();
  const close = vi.fn();
  const hostContainer = { onCalloutCancel: close, addDialog: vi.fn(), getEl: vi.fn() };
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <DateDisplayDialog
        hostContainer={hostContainer}
        dateDescription={false}
        dateDetailed
        dateIncludeDayOfWeek
        onSave={save}
      />
    </EmbeddedTextsProvider>,
  );
  await userEvent.keyboard(" {Tab} ");
  const weekday = page.getByRole("checkbox", { name: "Include Day of the Week" });
  await expect.element(weekday).toBeDisabled();
  await expect.element(weekday).toBeChecked();

  save.mockRejectedValueOnce({ message: "Not now." });
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Not now.");
  expect(close).not.toHaveBeenCalled();
  await page.getByRole("button", { name: "OK" }).click();
  await expect.poll(() => close.mock.calls.length).toBe(1);
  expect(save.mock.calls).toEqual(Array(2).fill([true, false, true]));
});
