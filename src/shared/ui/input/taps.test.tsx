import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand, tapLater } from "../../../../tests/hand.ts";
import { ignoreClickOnRelease, ignoreEarlierTaps, ignoreStrayTaps } from "./taps.ts";
import "../design.css";

const BUSY_MS = 1000;

/** Simulates an iPhone, where each click claims to be the first one, and has the current time. */
let isPhone = false;
afterEach(async () => {
  isPhone = false;
  await endRow();
});
for (const type of ["mousedown", "click"] as const) {
  const forget = (event: MouseEvent) => {
    if (!isPhone) return;
    const now = { detail: 1, timeStamp: performance.now() };
    for (const [name, value] of Object.entries(now))
      Object.defineProperty(event, name, { value, configurable: true });
  };
  addEventListener(type, forget, true);
}
ignoreStrayTaps(".own");

/** Taps elsewhere. Otherwise, the browser would continue to count the taps. */
const endRow = () => hand.tap([20, 600]);
const beBusy = () => {
  const end = performance.now() + BUSY_MS;
  while (performance.now() < end);
};
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

type Change = "stays" | "is redrawn inside" | "moves away" | "is covered" | "disappears";

/** Two buttons. The first one changes when it is tapped. The second one is beside and below it. */
function Pair({ change, onTap }: { change: Change; onTap: (name: string) => void }) {
  const [isTapped, setTapped] = useState(false);
  const press = () => {
    setTapped(true);
    onTap("first");
  };
  const becomes = (name: Change) => isTapped && change === name;
  const place = { position: "fixed", left: 100, top: 100, width: 100, height: 50 } as const;
  return (
    <>
      <button type="button" style={{ ...place, width: 200 }} onClick={() => onTap("second")}>
        Second
      </button>
      {!becomes("disappears") && (
        <button
          type="button"
          style={{ ...place, top: becomes("moves away") ? 300 : 100 }}
          onClick={press}
        >
          <span key={String(becomes("is redrawn inside"))}>First</span>
        </button>
      )}
      {becomes("is covered") && (
        <button type="button" style={{ ...place, width: 200 }} onClick={() => onTap("cover")}>
          Cover
        </button>
      )}
    </>
  );
}

test.each<[Change, onSame: string[], beside: string[]]>([
  ["stays", ["first", "first"], ["first", "second"]],
  ["is redrawn inside", ["first", "first"], ["first", "second"]],
  ["moves away", ["first"], ["first"]],
  ["is covered", ["first"], ["first"]],
  ["disappears", ["first"], ["first"]],
])(
  "the second half of a double tap only counts if nothing new is there, after a tap on a control that %s",
  async (change, same, beside) => {
    for (const [x, expected] of [
      [190, same],
      [210, beside],
    ] as const) {
      const onTap = vi.fn();
      const { unmount } = await render(
        <div className="own">
          <Pair change={change} onTap={onTap} />
        </div>,
      );
      const onClick = vi.fn();
      addEventListener("click", onClick, true);
      await hand.doubleTap([190, 120], [x, 120]);
      await expect.poll(() => onClick.mock.calls).toHaveLength(2);
      removeEventListener("click", onClick, true);
      expect(onTap.mock.calls.flat()).toEqual(expected);
      await unmount();
      await endRow();
    }
  },
);

test("taps outside of the selected parts of the page are never ignored", async () => {
  const onTap = vi.fn();
  await render(<Pair change="disappears" onTap={onTap} />);
  await hand.tap([150, 120]);
  await expect.element(page.getByText("First")).not.toBeInTheDocument();
  await hand.tap([150, 120]);
  await vi.waitFor(() => expect(onTap.mock.calls.flat()).toEqual(["first", "second"]));
  await tapLater([150, 120], BUSY_MS / 3);
  ignoreEarlierTaps();
  beBusy();
  await vi.waitFor(() => expect(onTap).toHaveBeenCalledTimes(3));
});

test("after `ignoreClickOnRelease`, a script can still click", () => {
  const onClick = vi.fn();
  const button = document.createElement("button");
  button.onclick = onClick;
  document.body.append(button);
  ignoreClickOnRelease();
  button.click();
  button.remove();
  expect(onClick).toHaveBeenCalledOnce();
});

/** A button that is replaced when its name changes. */
function Screen({ name, onTap }: { name: string; onTap: (name: string) => void }) {
  return (
    <button
      key={name}
      type="button"
      className="own"
      style={{ position: "fixed", inset: 0 }}
      onClick={() => onTap(name)}
    >
      {name}
    </button>
  );
}

/** Simulates a tap on the button. Without a click, the tap has only stopped a scrolling list. */
function touch(timeStamp: number, click?: MouseEventInit) {
  const target = page.getByRole("button").element();
  for (const type of ["pointerdown", "pointerup"]) {
    const event = new PointerEvent(type, { isPrimary: true, pointerType: "touch", bubbles: true });
    Object.defineProperty(event, "timeStamp", { value: timeStamp });
    target.dispatchEvent(event);
  }
  if (click) target.dispatchEvent(new MouseEvent("click", { bubbles: true, ...click }));
}

test("on an iPhone, a double tap doesn't press a button that has just appeared, but a third tap does", async () => {
  isPhone = true;
  const onTap = vi.fn();
  const { rerender } = await render(<Screen name="First" onTap={onTap} />);
  for (const timeStamp of [1000, 1200, 1400]) {
    touch(timeStamp, { detail: 1 });
    await rerender(<Screen name="Second" onTap={onTap} />);
  }
  expect(onTap.mock.calls.flat()).toEqual(["First", "Second"]);
});

test("a tap that only stops a scrolling list is not the first half of a double tap", async () => {
  const onTap = vi.fn();
  const { rerender } = await render(<Screen name="Folder" onTap={onTap} />);
  touch(1000, { detail: 1 });
  await rerender(<Screen name="Content" onTap={onTap} />);
  touch(3000);
  // Browsers count both taps.
  touch(3200, { detail: 2 });
  const onDoubleClick = vi.fn();
  const button = page.getByRole("button").element();
  button.addEventListener("dblclick", onDoubleClick);
  button.dispatchEvent(new MouseEvent("dblclick", { detail: 2, bubbles: true }));
  expect(onDoubleClick).not.toHaveBeenCalled();
  expect(onTap.mock.calls.flat()).toEqual(["Folder", "Content"]);
});

/** Like a grid, replaces all rows whenever the user ticks one. */
function Rows({ onTap }: { onTap: (name: string, detail: number) => void }) {
  const [taps, setTaps] = useState(0);
  const cell = { role: "rowheader", className: "own" };
  return (
    <div style={{ position: "fixed", top: 100, lineHeight: "24px" }}>
      {["Antwerp", "Ghent", "Lille"].map((name) => (
        <div {...cell} key={`${name} ${taps}`}>
          <input
            type="checkbox"
            onClick={({ detail }) => {
              setTaps(taps + 1);
              onTap(name, detail);
            }}
          />
          {name}
        </div>
      ))}
    </div>
  );
}

test("quick taps on one row after the other count as single taps", async () => {
  const onTap = vi.fn();
  await render(<Rows onTap={onTap} />);
  for (const y of [112, 136, 160]) await hand.tap([10, y]);
  await expect
    .poll(() => onTap.mock.calls)
    .toEqual([
      ["Antwerp", 1],
      ["Ghent", 1],
      ["Lille", 1],
    ]);
});

test("a quick second tap on a checkbox clears it again", async () => {
  await render(
    <label className="own" style={{ position: "fixed", top: 100, left: 0 }}>
      Ghent <input type="checkbox" />
    </label>,
  );
  for (const isChecked of [true, false]) {
    await hand.tap([15, 110]);
    await expect
      .poll(() => page.getByRole("checkbox").element())
      .toHaveProperty("checked", isChecked);
  }
});

test("on an iPhone with a busy page, a tap from before new content appeared is ignored", async () => {
  isPhone = true;
  const onTap = vi.fn();
  await render(<Screen name="First" onTap={onTap} />);
  await tapLater([200, 600], BUSY_MS / 3);
  ignoreEarlierTaps();
  beBusy();
  await pause(BUSY_MS / 2);
  expect(onTap).not.toHaveBeenCalled();
  await hand.tap([40, 100]);
  await vi.waitFor(() => expect(onTap).toHaveBeenCalledOnce());
});

test.each([
  ["Folder", "Content", ["Folder", "Content"]],
  ["Back", "Back", ["Back", "Back", "Back"]],
])(
  'a repeated tap on "%s" when "%s" appears only counts if it is the same button',
  async (before, after, expected) => {
    const onTap = vi.fn();
    const { rerender } = await render(<Screen name={before} onTap={onTap} />);
    await hand.tap([100, 100]);
    await pause(500);
    await rerender(<Screen name={after} onTap={onTap} />);
    ignoreEarlierTaps({ hasUserWaited: true });
    await new Promise(requestAnimationFrame);
    await hand.tap([100, 100]);
    await pause(400);
    await hand.tap([100, 100]);
    await expect.poll(() => onTap.mock.calls.flat()).toEqual(expected);
  },
);

test("a tap on the label of a checkbox ticks it, even if new content appears elsewhere", async () => {
  await render(
    <label className="own" style={{ position: "fixed", top: 100, left: 0 }}>
      Lille <input type="checkbox" />
    </label>,
  );
  const finger = hand.fingerOn(page.getByText("Lille"));
  await finger.press([10, 10]);
  ignoreEarlierTaps();
  for (let count = 0; count < 2; count += 1) await new Promise(requestAnimationFrame);
  await finger.lift();
  await expect.poll(() => page.getByRole("checkbox").element()).toHaveProperty("checked", true);
});

test("a click that would select the text of a label still ticks its checkbox", async () => {
  await render(
    <div className="own">
      <label style={{ display: "block" }}>
        Lille <input type="checkbox" />
      </label>
      <input type="checkbox" id="lyon" />
      <label htmlFor="lyon" style={{ display: "block" }}>
        Lyon
      </label>
    </div>,
  );
  await userEvent.click(page.getByText("Lille"), { position: { x: 2, y: 10 } });
  await userEvent.click(page.getByText("Lyon"), {
    modifiers: ["Shift"],
    position: { x: 15, y: 10 },
  });
  const boxes = page.getByRole("checkbox").elements();
  await expect
    .poll(() => boxes.map((box) => (box as HTMLInputElement).checked))
    .toEqual([true, true]);
});
