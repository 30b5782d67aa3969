import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { MultiSortState, MultiSortView } from "./MultiSortView.tsx";

const texts = await loadEmbeddedTexts("english");
const names = ["Sales", "Units", "Margin"];
const sortInfo = {
  availableSorts: names.map((text) => ({ id: text, text, groupName: "2026" })),
  sorts: names.map((dataIndex) => ({ dataIndex, direction: "descending" })),
};

test("the user can add, move and delete rows with the keyboard", async () => {
  const close = vi.fn();
  const hostContainer = { onCalloutCancel: close, addDialog: vi.fn(), getEl: vi.fn() };
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <MultiSortState gridData={{ sortInfo }}>
        <MultiSortView hostContainer={hostContainer} widgetId={1} dashboardSid="a" />
      </MultiSortState>
    </EmbeddedTextsProvider>,
  );
  const handles = page.getByRole("button", { name: /^Move/ });
  const listNames = () => handles.elements().map((handle) => handle.ariaLabel);
  // Shift+Tab leads from the first field to its drag handle, and the arrow keys then move the row.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{ArrowDown}{ArrowDown}");
  const moved = ["Move 1. Units (2026)", "Move 2. Margin (2026)", "Move 3. Sales (2026)"];
  await expect.poll(listNames).toEqual(moved);
  await expect.element(handles.last()).toHaveFocus();
  // Tab leads past the field and its direction to the delete button.
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}");
  await expect.poll(listNames).toEqual(moved.slice(0, 2));
  // The focus is now on the button that adds a row, and then moves to the new row.
  await userEvent.keyboard("{Enter}{ArrowDown}");
  await expect.element(page.getByRole("option")).toHaveTextContent("Sales (2026)");
  await userEvent.keyboard("{Enter}");
  await expect.poll(listNames).toEqual(moved);
  await userEvent.keyboard("{Escape}");
  await page.getByRole("button", { name: "Discard" }).click();
  expect(close).toHaveBeenCalledOnce();
});
