import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { mockIgnoredZoom } from "../zoomFixture.ts";
import { DragHandle, DropTarget, ReorderableList } from "./ReorderableList.tsx";
import "../design.css";

const ROW_PX = 50;
const LIST_PX = 200;

/** Twelve rows, of which four are visible, below a `DropTarget`. */
function Rows({ canMove = true }) {
  const [order, setOrder] = useState([..."ABCDEFGHIJKL"]);
  const [taken, setTaken] = useState("");
  const move = (from: number, to: number) =>
    setOrder(order.toSpliced(from, 1).toSpliced(to, 0, order[from] ?? ""));
  return (
    <>
      <div data-testid="list" style={{ blockSize: LIST_PX, overflowY: "auto" }}>
        <ReorderableList
          canReorder={canMove}
          onMove={move}
          onDrop={(from) => setTaken(order[from] ?? "")}
        >
          <DropTarget>
            <div style={{ blockSize: ROW_PX }}>First</div>
          </DropTarget>
          {order.map((name, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: real lists do the same.
            <div key={index} style={{ blockSize: ROW_PX, display: "flex" }}>
              <DragHandle label={`Move ${name}`} />
            </div>
          ))}
        </ReorderableList>
      </div>
      <output>{`${order.join("")} ${taken}`}</output>
    </>
  );
}

const boxOf = (element: Element) => element.getBoundingClientRect();
const list = () => page.getByTestId("list").element();

/** Drags a row by its handle to a height in the list, and keeps holding it there. */
async function drag(name: string, to: number) {
  const handle = page.getByRole("button", { name: `Move ${name}` }).element();
  const finger = hand.fingerOn(handle);
  const start = boxOf(handle).height / 2;
  const end = boxOf(list()).y + to - boxOf(handle).y;
  await finger.press([10, start]);
  await finger.move([10, (start + end) / 2]);
  await finger.move([10, end]);
  return finger;
}

test("a dragged row moves to its new position, or onto the drop target", async () => {
  await render(<Rows />);
  await (await drag("A", 3 * ROW_PX)).lift();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^BACDEFGHIJKL$/);
  await (await drag("C", ROW_PX / 2)).lift();
  await expect.element(page.getByRole("status")).toHaveTextContent("BACDEFGHIJKL C");
  expect(list().querySelector("[data-drag]")).toBeNull();
});

test("the Escape key moves a dragged row back, and closes nothing around the list", async () => {
  const onKeyDown = vi.fn();
  document.body.addEventListener("keydown", onKeyDown, { once: true });
  await render(<Rows />);
  const finger = await drag("A", 3 * ROW_PX);
  await userEvent.keyboard("{Escape}");
  expect(onKeyDown).not.toHaveBeenCalled();
  expect(list().querySelector("[data-drag]")).toBeNull();
  await finger.lift();
  await userEvent.keyboard("{Escape}");
  expect(onKeyDown).toHaveBeenCalledOnce();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^ABC/);
});

test("a dragged row stays under the finger on an enlarged page", async () => {
  await render(
    <div style={{ zoom: 1.5 }}>
      <Rows />
    </div>,
  );
  list().scrollTop = ROW_PX;
  const place = 1.5 * 3.4 * ROW_PX;
  const finger = await drag("C", place);
  const findMiddle = () => {
    const row = boxOf(list().querySelector("[data-drag='row']") ?? list());
    return row.top + row.height / 2 - boxOf(list()).top;
  };
  await expect.poll(findMiddle).toBeCloseTo(place, 0);
  await finger.lift();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^ABDCE/);
});

test("a dragged row stays under the finger in browsers whose coordinates ignore `zoom`", async () => {
  mockIgnoredZoom();
  await render(
    <div style={{ zoom: 2, position: "absolute", inset: 0 }}>
      <Rows />
    </div>,
  );
  const finger = hand.fingerOn(document.documentElement);
  const middleOf = (row: number) => [20, 2 * (row + 0.5) * ROW_PX] as const;
  // The `DropTarget` is above the first row.
  await finger.drag(middleOf(1), middleOf(2), middleOf(3));
  await expect.element(page.getByRole("status")).toHaveTextContent(/^BCADE/);
});

test("a row that is dropped far from the list returns to its position", async () => {
  await render(<Rows />);
  const finger = await drag("A", LIST_PX + 150);
  const row = () => list().querySelector<HTMLElement>("[data-drag='row']");
  await expect.poll(() => row()?.style.translate).toBe("0px");
  const { scrollTop } = list();
  // In this time, the list would have scrolled further.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(list().scrollTop).toBe(scrollTop);
  await finger.lift();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^ABC/);
  await (await drag("B", ROW_PX * 1.5)).lift();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^BAC/);
});

test("a second finger on another handle doesn't end the drag", async () => {
  await render(<Rows />);
  const finger = await drag("A", 3 * ROW_PX);
  const other = page.getByRole("button", { name: "Move C" }).element();
  for (const type of ["pointerdown", "pointermove", "pointerup", "lostpointercapture"]) {
    other.dispatchEvent(new PointerEvent(type, { pointerId: 99, bubbles: true }));
  }
  await finger.lift();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^BACDEFGHIJKL$/);
});

test("after a cancelled touch, the user can still move rows", async () => {
  await render(<Rows />);
  // The simulated pointer can't be captured. Safari fires no other events for it.
  const capture = vi.spyOn(Element.prototype, "setPointerCapture").mockReturnValueOnce();
  const handle = page.getByRole("button", { name: "Move C" }).element();
  for (const type of ["pointerdown", "pointercancel"]) {
    handle.dispatchEvent(new PointerEvent(type, { pointerId: 99, bubbles: true }));
  }
  capture.mockRestore();
  await (await drag("A", 3 * ROW_PX)).lift();
  await expect.element(page.getByRole("status")).toHaveTextContent(/^BACDEFGHIJKL$/);
});

test("after a dragged row was removed, the user can still move the others", async () => {
  const rows = (names: string) => (
    <ReorderableList onMove={onMove}>
      {[...names].map((name) => (
        <div key={name} style={{ blockSize: ROW_PX }}>
          <DragHandle label={`Move ${name}`} />
        </div>
      ))}
    </ReorderableList>
  );
  const onMove = vi.fn();
  const { rerender } = await render(<div data-testid="list">{rows("ABC")}</div>);
  const finger = await drag("C", ROW_PX / 2);
  await rerender(<div data-testid="list">{rows("AB")}</div>);
  await finger.lift();
  await (await drag("A", 2 * ROW_PX)).lift();
  await vi.waitFor(() => expect(onMove.mock.calls).toEqual([[0, 1]]));
});

test("at its edge, the list scrolls one row at a time, and stops at its end", async () => {
  await render(<Rows />);
  const finger = await drag("A", LIST_PX - 5);
  await expect.poll(() => list().scrollTop).toBe(ROW_PX);
  await expect.poll(() => list().scrollTop).toBe(2 * ROW_PX);
  const end = 13 * ROW_PX - LIST_PX;
  await expect.poll(() => list().scrollTop, { timeout: 5000 }).toBe(end);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([list().scrollTop, list().scrollHeight]).toEqual([end, 13 * ROW_PX]);
  await finger.lift();
  await expect.element(page.getByRole("status")).toHaveTextContent("BCDEFGHIJKLA");
});

test("arrow keys on a handle move its row, and the focus moves with it", async () => {
  await render(<Rows />);
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}");
  await expect.element(page.getByRole("status")).toHaveTextContent("BCADEFGHIJKL");
  await expect.element(page.getByRole("button", { name: "Move A" })).toHaveFocus();
  await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowUp}");
  await expect.element(page.getByRole("status")).toHaveTextContent("ABCDEFGHIJKL A");
});

test("if the order is fixed, rows can only be dropped on the drop target", async () => {
  await render(<Rows canMove={false} />);
  await (await drag("A", 3 * ROW_PX)).lift();
  await (await drag("B", ROW_PX / 2)).lift();
  await expect.element(page.getByRole("status")).toHaveTextContent("ABCDEFGHIJKL B");
});
