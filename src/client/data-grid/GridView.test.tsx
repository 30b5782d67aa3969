import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { observeFields } from "../../shared/core/observeFields.ts";
import { calculateColumnWidths } from "./columns/columnWidths.ts";
import { createTextMeasurer } from "./columns/createTextMeasurer.ts";
import type { GridModel } from "./GridModel.ts";
import { GridView } from "./GridView.tsx";
import { type GridRow, readGridData } from "./gridData.ts";
import { createLayout, type DataGridLayout, type Size } from "./layout.ts";
import { isSummaryRow, listVisibleRows } from "./rows/listRows.ts";
import { RowSelection } from "./rows/RowSelection.ts";
import { SavedScrollPositions } from "./SavedScrollPositions.ts";
import { FONT_SIZE } from "./sizes.ts";

const measure = createTextMeasurer();

/** A grid without a widget, a dashboard or a server. */
class PlainGrid implements GridModel {
  readonly title = "Stores";
  readonly isScattergram = false;
  readonly supportsRowExpansion = false;
  readonly isSummary = isSummaryRow;
  readonly sortInfo = undefined;
  readonly focusedRow = undefined;
  readonly focusedColumn = undefined;
  readonly selection: RowSelection;
  readonly scrollPositions = new SavedScrollPositions();
  readonly taps: unknown[] = [];
  serverGrid: readonly GridRow[];
  /** The header above the names. */
  memberHeader = "The member";
  containerSize: Size = { width: 0, height: 0 };

  constructor(rows: readonly GridRow[]) {
    this.serverGrid = rows;
    observeFields(this);
    this.selection = new RowSelection(this);
  }

  get gridData() {
    const columns = [
      { dataIndex: "member", text: this.memberHeader },
      { dataIndex: "sales", text: "The sales" },
    ];
    return readGridData({ columns, records: this.serverGrid });
  }

  get layout(): DataGridLayout {
    const { gridData, containerSize } = this;
    const rows = listVisibleRows(gridData, {}, false);
    const columnSizes = calculateColumnWidths(gridData.columns, rows.main, measure);
    const source = { gridData, rows, columnSizes, containerSize, measure };
    return createLayout({ ...source, properties: {}, lockColumn: "auto" });
  }

  resize(size: Size): void {
    this.containerSize = size;
  }

  setExtraColumnWidth(): void {}
  fireFocusedRowEvent(): void {}

  onHeaderTap(id: string): void {
    this.taps.push(id);
  }

  onRowTap(row: GridRow): void {
    this.taps.push(row.member);
  }

  onRowLongPress(row: GridRow): boolean {
    return this.selection.setSelected(row, true, "MULTI");
  }
}

test("a grid without a widget shows its rows, and reports taps and selected rows", async () => {
  const grid = new PlainGrid([
    { member: "Ghent", hostcode: "1", sales: "12" },
    { member: "Lille", hostcode: "2", sales: "34" },
    { member: "Nantes", hostcode: "4", sales: "78" },
  ]);
  await render(
    <div style={{ width: 380, height: 400 }}>
      <GridView grid={grid} />
    </div>,
  );
  await userEvent.click(page.getByText("The sales"));
  await userEvent.click(page.getByText("34"));
  expect(grid.taps).toEqual(["sales", "Lille"]);
  await userEvent.keyboard("{Shift>} {/Shift}");
  await expect
    .poll(() => document.querySelector("[role=row][aria-selected]")?.ariaRowIndex)
    .toBe("3");
  await userEvent.keyboard("{ArrowDown}{ContextMenu}");
  expect(grid.selection.selectedKeys.keys.size).toBe(2);
  // Screen readers and switch devices also send this event for a long press.
  await userEvent.click(page.getByText("Ghent"), { button: "right" });
  expect(grid.selection.selectedKeys.keys.size).toBe(3);
  grid.serverGrid = [{ member: "Metz", hostcode: "3", sales: "56" }];
  await expect.element(page.getByText("56")).toBeVisible();
  await expect.element(page.getByText("Ghent")).not.toBeInTheDocument();
});

test("the header of shortened names doesn't overlap the next header", async () => {
  const grid = new PlainGrid([{ member: "Ghent ".repeat(20), hostcode: "1", sales: "12" }]);
  grid.memberHeader = "The member ".repeat(8);
  await render(
    <div style={{ width: 380, height: 400 }}>
      <GridView grid={grid} />
    </div>,
  );
  const boxOf = (text: RegExp) => page.getByText(text).first().element().getBoundingClientRect();
  await expect.element(page.getByText("The sales")).toBeVisible();
  expect(boxOf(/^The member/).right).toBeLessThanOrEqual(boxOf(/^The sales/).left);
});

test.each([
  ["left", "Ghent by the Old Harbour and the Canal, Store 1"],
  ["left", "Ghent by the Old Harbour, Distributioncentre"],
  ["right", "فرع الرياض المركزي للتجارة والاستيراد الدولي رقم 1"],
])("a long name that starts on the %s shows its start and its end: %s", async (side, member) => {
  const grid = new PlainGrid([{ member, hostcode: "1", sales: "12" }]);
  await render(
    <div style={{ width: 320, height: 400 }}>
      <GridView grid={grid} />
    </div>,
  );
  await expect.element(page.getByText("12")).toBeVisible();
  const name = page.getByRole("rowheader", { name: member, exact: true }).element();
  const letters = document.createTreeWalker(name, NodeFilter.SHOW_TEXT);
  const range = new Range();
  range.setStart(letters.nextNode() as Text, 0);
  range.setEnd(range.startContainer, 1);
  const start = range.getBoundingClientRect();
  range.selectNode(letters.nextNode() as Text);
  const end = range.getBoundingClientRect();
  const [first, last] = side === "left" ? [start, end] : [end, start];
  const { left, right } = name.getBoundingClientRect();
  expect(first.left).toBeGreaterThan(left);
  expect(last.left).toBeGreaterThan(first.right);
  expect(right).toBeGreaterThan(last.right);
});

test("figures only fade out at an edge that cuts them off", async () => {
  const grid = new PlainGrid([{ member: "Ghent", hostcode: "1", sales: "12,345,678,901" }]);
  const place = (width: number) => (
    <div style={{ width, height: 400 }}>
      <GridView grid={grid} />
    </div>
  );
  const { rerender } = await render(place(120));
  const scroller = page.getByRole("grid").element();
  const fades = () => {
    const stops = getComputedStyle(scroller).maskImage.match(/[\d.]+(?=px)/g) ?? [];
    const [start = 0, , full = 0, dim = 0, end = 0] = stops.map(Number);
    return { left: start < full, right: dim < end };
  };
  await expect.poll(fades).toEqual({ left: false, right: true });
  scroller.scrollLeft = scroller.scrollWidth;
  await expect.poll(fades).toEqual({ left: true, right: false });
  scroller.scrollLeft = 0;
  await expect.poll(fades).toEqual({ left: false, right: true });
  await rerender(place(380));
  await expect.poll(fades).toEqual({ left: false, right: false });
});

test("the measured width of figures includes the letter spacing that users have set", async () => {
  const figure = "12,345,678,901";
  await render(
    <>
      <style>{"* { letter-spacing: 0.12em !important }"}</style>
      <span style={{ fontSize: FONT_SIZE }}>{figure}</span>
    </>,
  );
  const { width } = page.getByText(figure).element().getBoundingClientRect();
  expect(createTextMeasurer()(figure)).toBeCloseTo(width, 0);
});
