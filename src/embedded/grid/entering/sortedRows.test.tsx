import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { openFigureGrid } from "./figurePageFixture.ts";

async function sortByMember() {
  const opened = await openFigureGrid({ title: "Regions with a Forecast" });
  const { line, sheet, element } = opened;
  const listMembers = () =>
    Array.from({ length: sheet.members }, (_, row) => sheet.findMember(row));
  const before = listMembers();
  await hand.click(element.querySelector("[data-header-id=member]") as Element);
  const bringOrder = async () => {
    const bringNext = () => {
      line.release(0);
      return listMembers();
    };
    await expect.poll(bringNext).not.toEqual(before);
  };
  return { ...opened, before, listMembers, bringOrder };
}

test("while the rows are being sorted, typed figures are not saved. Afterwards, the user can continue", async () => {
  const { sheet, line, listMembers, bringOrder } = await sortByMember();
  await userEvent.keyboard(`${"{ArrowRight}".repeat(sheet.own)}{ArrowDown}`);
  await userEvent.keyboard("11{ArrowDown}12{ArrowDown}");
  const dialog = page.getByRole("alertdialog");
  await expect.element(dialog).toHaveTextContent(/11 was not saved .* 12 was not saved/);
  await hand.click(dialog.getByRole("button"));
  await bringOrder();
  await userEvent.keyboard("13{ArrowDown}");
  await expect.poll(() => line.length).toBe(1);
  line.release(0);
  await expect.poll(() => line.saved).toEqual({ [String(listMembers()[2])]: 13 });
});

test("while the rows are being sorted, the user can click a member and enter its figure", async () => {
  const { before, findCells, line, bringOrder } = await sortByMember();
  const cells = await findCells();
  await hand.click(cells[3] as Element);
  await userEvent.keyboard("1");
  await bringOrder();
  await userEvent.keyboard("2{Enter}");
  await expect.poll(() => line.length).toBeGreaterThan(0);
  while (line.length > 0) line.release(0);
  await expect.poll(() => line.saved).toEqual({ [String(before[3])]: 12 });
});

test("rows that are sorted by the entered figures stay in place until the user clicks outside of them", async () => {
  const opened = await openFigureGrid({ title: "Regions with a Forecast", isSorted: true });
  const { line, sheet, findCells } = opened;
  const listMembers = () =>
    Array.from({ length: sheet.members }, (_, row) => sheet.findMember(row));
  const before = listMembers();
  const cells = await findCells();
  await hand.click(cells[2] as Element);
  await userEvent.keyboard("7");
  await hand.click(cells[1] as Element);
  const bringAll = () =>
    expect
      .poll(() => {
        line.release(0);
        return opened.isIdle;
      })
      .toBe(true);
  await bringAll();
  expect(line.saved).toEqual({ [String(before[2])]: 7 });
  expect(listMembers()).toEqual(before);
  await hand.click([innerWidth - 5, innerHeight - 5]);
  await bringAll();
  await expect.poll(() => listMembers()[0]).toBe(before[2]);
});
