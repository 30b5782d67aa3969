import { expect, test, vi } from "vitest";
import { ViewerRecord } from "./ViewerRecord.ts";

const makeWidget = () =>
  new ViewerRecord({
    id: 7,
    type: "comparative",
    selectedBys: [{ keyId: 1 }],
    properties: { mode: "grid", hideGridTotals: false },
    swapGrid: { columns: { headerMap: {} }, records: [{ rowId: "1" }], message: "None" },
  });

test("applying an answer returns the changed fields, and leaves all other objects the same", () => {
  const record = makeWidget();
  const hear = vi.fn();
  const stop = record.subscribe(hear);
  const selectedBys = record.get("selectedBys");
  const grid = record.get("swapGrid");
  const columns = record.getPath("swapGrid.columns");

  expect(
    record.apply({
      id: 7,
      type: "comparative",
      title: undefined,
      selectedBys: [{ keyId: 1 }],
      properties: { hideGridTotals: true },
      swapGrid: { columns: { headerMap: {} }, records: [] },
    }),
  ).toEqual({ properties: { hideGridTotals: true }, swapGrid: { records: true, message: true } });
  expect(record.get("selectedBys")).toBe(selectedBys);
  expect(record.getPath("swapGrid.columns")).toBe(columns);
  // Views only notice changed rows if the grid is a new object.
  expect(record.get("swapGrid")).not.toBe(grid);
  expect(record.getPath("swapGrid.message")).toBeUndefined();
  expect(record.getPath("properties.mode")).toBe("grid");

  const { values } = record;
  expect(record.apply({ id: 7, swapGrid: { columns: { headerMap: {} }, records: [] } })).toEqual(
    {},
  );
  expect(record.values).toBe(values);
  expect(hear).toHaveBeenCalledTimes(2);
  stop();
  record.apply({ id: 8 });
  expect(hear).toHaveBeenCalledTimes(2);
});

test("an answer with only a part of the grid leaves its other fields unchanged", () => {
  const record = makeWidget();
  const columns = { headerMap: { member: {} } };
  expect(record.apply({ swapGrid: { columns, records: [] } })).toEqual({
    swapGrid: { columns: true, records: true },
  });
  expect(record.getPath("swapGrid.message")).toBe("None");
});

test("the next page of a grid can be applied to the grid itself, and leaves its columns unchanged", () => {
  const record = makeWidget();
  const grid = record.get("swapGrid");
  if (!(grid instanceof ViewerRecord)) throw new Error("The grid is no record.");
  expect(grid.apply({ records: [{ rowId: "2" }], paging: { currentPage: 2 } })).toEqual({
    records: true,
    paging: true,
  });
  expect(record.get("swapGrid")).toBe(grid);
  expect(record.getPath("swapGrid.records.0.rowId")).toBe("2");
  expect(record.getPath("swapGrid.columns.headerMap")).toEqual({});
});
