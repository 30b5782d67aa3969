import { expect, it } from "vitest";
import type { ButtonWidget } from "../widgets/definition.ts";
import { readButtonStates } from "./buttonStates.ts";

const button = (id: number, more: Partial<ButtonWidget>): ButtonWidget => ({
  id,
  type: "button",
  title: String(id),
  ...more,
});
const widgets = [
  button(1, { members: { store: ["S-08"] } }),
  button(2, { members: { store: ["S-09"], region: ["R-2"] } }),
  button(3, { members: { department: ["D-01"] } }),
  button(4, { dates: "last30Days" }),
  button(5, { dates: "lastYear" }),
];

const filters = (applyButtonFilters: boolean, minute: number) => ({
  applyButtonFilters,
  applyDownlevelTime: `2026-12-24T10:0${minute}:00.000Z`,
});
const dates = (applyButtonDate: boolean, minute: number) => ({
  applyButtonDate,
  applyDownlevelTime: `2026-12-24T10:0${minute}:00.000Z`,
});

it.each<[string, Record<number, object[]>, number[], number[]]>([
  ["after a press", { 1: [filters(true, 1)], 3: [filters(true, 2)] }, [1, 3], []],
  ["after a press and a release", { 1: [filters(true, 1), filters(false, 2)] }, [], [1]],
  ["if none was ever pressed", { 1: [filters(false, 1)] }, [], []],
  [
    "if a later one sets the same filter",
    { 1: [filters(true, 2)], 2: [filters(true, 1)] },
    [1],
    [2],
  ],
  ["if a later one sets other dates", { 4: [dates(true, 1)], 5: [dates(true, 2)] }, [5], [4]],
])("finds the active buttons %s", (_, steps, pressed, ended) => {
  const parameters = new Map(
    Object.entries(steps).map(([id, downLevels]) => [Number(id), { downLevels }]),
  );
  const buttons = readButtonStates({ widgets }, parameters);
  expect(buttons.pressed.map(({ id }) => id)).toEqual(pressed);
  expect(buttons.formerlyPressed.map(({ id }) => id)).toEqual(ended);
});
