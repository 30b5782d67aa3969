import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { loadTexts } from "../../shared/text/texts.ts";
import { Panel } from "../../shared/ui/panel/Panel.ts";
import { PanelView } from "../../shared/ui/panel/PanelView.tsx";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { MemberPicker, type PickerOptions } from "./MemberPicker.ts";
import { MemberPickerView } from "./MemberPickerView.tsx";
import "../../shared/ui/design.css";

const texts = await loadTexts("english");
const COUNT = 50_000;
const members = Array.from({ length: COUNT }, (_, index) => ({
  hostCode: `C-${index}`,
  name: index === 1 ? "A long name that stands on several lines ".repeat(3) : `Customer ${index}`,
}));

async function show(options: Partial<PickerOptions> = {}) {
  const picker = new MemberPicker(() => texts, {
    title: "Customer",
    loadMembers: async () => ({ ok: true, data: { members } }),
    ...options,
  });
  await picker.load();
  const panel = new Panel({ name: "members" });
  await render(
    <TextsProvider texts={texts}>
      <PanelView panel={panel} label="Customer" edge="right">
        {() => (
          <MemberPickerView picker={picker}>
            <button type="button">Done</button>
          </MemberPickerView>
        )}
      </PanelView>
    </TextsProvider>,
  );
  return picker;
}

const chosenIn = ({ selection }: MemberPicker) => selection.members.map(({ hostCode }) => hostCode);

test("the keyboard reaches all 50,000 members, although only a few rows are drawn", async () => {
  const picker = await show();
  const row = (name: string) => page.getByRole("checkbox", { name, exact: true });
  await expect.element(row("Customer 0")).toBeInViewport();
  row("Customer 0").element().focus();
  await userEvent.keyboard("{ArrowDown}{ArrowDown} {End} {ArrowUp}");
  await expect.element(row(`Customer ${COUNT - 2}`)).toHaveFocus();
  await expect.element(row(`Customer ${COUNT - 2}`)).toBeInViewport();
  expect(document.querySelectorAll(".choice").length).toBeLessThan(60);
  expect(chosenIn(picker)).toEqual(["C-2", `C-${COUNT - 1}`]);
  await hand.press("Tab");
  await expect.element(page.getByRole("button", { name: "Done" })).toHaveFocus();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Home}");
  await expect.element(row("Customer 0")).toHaveFocus();
});

test("rows don't overlap, and each tab keeps its scroll position", async () => {
  await show({ selected: members.slice(0, 1) });
  const box = (index: number) =>
    document.querySelector(`[data-index="${index}"]`)?.getBoundingClientRect();
  await expect.poll(() => box(1)?.height).toBeGreaterThan(60);
  await expect.poll(() => box(2)?.top).toBe(box(1)?.bottom);
  const scroller = () => document.querySelector(".panel-content") as HTMLElement;
  scroller().scrollTop = 90_000;
  const middle = page.getByText("Customer 1800", { exact: true });
  await expect.element(middle).toBeInViewport();
  await hand.tap(page.getByText("Selected (1)", { exact: true }).first());
  await expect.element(page.getByRole("button", { name: "Remove: Customer 0" })).toBeInViewport();
  await hand.tap(page.getByText("Available"));
  await expect.element(middle).toBeInViewport();
});

test("the row for all members is ticked only while no member is selected", async () => {
  const picker = await show({ selected: members.slice(2, 3), allMembersLabel: "All" });
  const all = page.getByRole("checkbox", { name: "All", exact: true });
  await expect.element(all).not.toBeChecked();
  picker.selection.clear();
  await expect.element(all).toBeChecked();
  picker.toggleSelected({ hostCode: "C-2", name: "Customer 2" });
  await expect.element(all).not.toBeChecked();
});

test("the space bar, the pin icon or a long press pins a member, and a tap opens it", async () => {
  const onOpenMember = vi.fn();
  const picker = await show({ selected: [], onOpenMember });
  const row = page.getByRole("button", { name: "Customer 0", exact: true });
  row.element().focus();
  await hand.press(" ");
  expect(chosenIn(picker)).toEqual(["C-0"]);
  await hand.tap(page.getByRole("button", { name: "Pin: Customer 0", exact: true }));
  expect([chosenIn(picker), onOpenMember.mock.calls]).toEqual([[], []]);
  await row.click({ delay: 600 });
  expect([chosenIn(picker), onOpenMember.mock.calls]).toEqual([["C-0"], []]);
  picker.selection.clear();
  await row.click();
  expect(onOpenMember).toHaveBeenCalledWith(members[0]);
});

test("an empty list says whether there are no members or the search found none", async () => {
  const picker = await show({ loadMembers: async () => ({ ok: true, data: { members: [] } }) });
  await expect.element(page.getByText(texts.IDS_NO_APPLICABLE_ITEMS).first()).toBeVisible();
  picker.header.openOrSubmitSearch();
  picker.header.searchText = "north";
  picker.header.openOrSubmitSearch();
  await expect.element(page.getByText(texts.MEMBER_SEARCH_NO_RESULTS).first()).toBeVisible();
});

test("the user can switch between including and excluding members, even if the list is read-only", async () => {
  const picker = await show({ isReadOnly: true, canChangeExclusion: true, isExcluded: false });
  await hand.tap(page.getByRole("checkbox", { name: texts.EXCLUDE }));
  expect(picker.isExcluded).toBe(true);
});
