import { expect, test, vi } from "vitest";
import { Panel } from "../panel/Panel.ts";
import { ListPicker, type PickerOption } from "./ListPicker.ts";

const numbers = ["10", "1", "2"].map((value) => ({ value, text: `Key ${value}` }));
const bars = [{ value: "barStacked", text: "Stacked Bars" }];
const budgets = ["Budget", "budget"].map((value) => ({ value, text: value }));
const days = ["sunday", "monday"].map((value) => ({ value, text: value }));

function open(options: readonly PickerOption[], initialSelection?: string) {
  const panel = new Panel({ name: "info" });
  const picker = new ListPicker(panel, {
    name: "picker",
    label: "Field",
    options,
    initialSelection,
  });
  const onSelected = vi.fn();
  picker.events.on("pickeritemselected", onSelected);
  picker.openList();
  return { panel, picker, onSelected };
}

test.each([
  ["the exact value, not one that starts with it", numbers, "1", "1"],
  ["the value with the same upper and lower case", budgets, "budget", "budget"],
  ["nothing for a number that only starts another one", numbers.slice(0, 1), "1", undefined],
  ["a weekday by its abbreviation, in upper or lower case", days, "MON", "monday"],
  ["nothing for a word that only starts another one", bars, "bar", undefined],
  ["nothing for an unknown value", days, "friday", undefined],
  ["nothing without a value", days, undefined, undefined],
])("a picker initially selects %s", (_, data, initial, expected) => {
  const { picker, onSelected } = open(data, initial);
  expect(picker.selection?.value).toBe(expected);
  expect(onSelected).not.toHaveBeenCalled();
});

test("a new selection fires an event and closes the list, the same one only closes the list", () => {
  const { panel, picker, onSelected } = open(days, "monday");
  expect(panel.currentPage).toBe(picker);
  picker.selectOption(days[1] as PickerOption);
  expect([panel.currentPage.name, onSelected.mock.calls.length]).toEqual(["info", 0]);

  picker.openList();
  picker.selectOption(days[0] as PickerOption);
  expect(panel.currentPage.name).toBe("info");
  expect(onSelected).toHaveBeenCalledExactlyOnceWith(days[0]);
});

test("a picker without options doesn't open", () => {
  expect(open([]).panel.currentPage.name).toBe("info");
});
