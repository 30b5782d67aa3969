import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { loadTexts } from "../text/texts.ts";
import { BackButton } from "./headers/BackButton.tsx";
import { ignoreStrayTaps } from "./input/taps.ts";
import { PageStack, StackedPage } from "./PageStack.tsx";
import { TextsProvider } from "./TextsContext.tsx";

const texts = await loadTexts("english");
ignoreStrayTaps("body");

test("a hidden page keeps its content and scroll position, and the visible one gets the focus", async () => {
  const cards = (shown: string) => (
    <div style={{ height: 100 }}>
      <PageStack shownPage={shown} slide="left">
        <StackedPage name="list">
          <button type="button" style={{ height: 1000 }}>
            Row
          </button>
        </StackedPage>
        <StackedPage name="detail">Detail</StackedPage>
      </PageStack>
    </div>
  );
  const { rerender } = await render(cards("list"));
  const row = page.getByText("Row");
  const list = row.element().parentElement;
  list?.scrollTo(0, 300);

  row.element().focus();
  await rerender(cards("detail"));
  await expect.element(row).not.toBeVisible();
  await expect.element(page.getByText("Detail")).toHaveFocus();
  row.element().focus();
  await expect.element(row).not.toHaveFocus();

  await rerender(cards("list"));
  await expect.element(row).toBeVisible();
  expect(row.element().parentElement).toBe(list);
  expect(list?.scrollTop).toBe(300);
});

function Steps({ onApply }: { onApply: () => void }) {
  const [shown, setShown] = useState("members");
  const fill = { position: "absolute", inset: 0 } as const;
  return (
    <div style={{ height: 300 }}>
      <PageStack shownPage={shown}>
        <StackedPage name="members">
          <button type="button" style={fill} onClick={() => setShown("filters")}>
            Done
          </button>
        </StackedPage>
        <StackedPage name="filters">
          <button type="button" style={fill} onClick={onApply}>
            Apply
          </button>
        </StackedPage>
      </PageStack>
    </div>
  );
}

test("the second half of a double tap doesn't press a button of the page that has just appeared", async () => {
  const onApply = vi.fn();
  await render(<Steps onApply={onApply} />);
  await hand.doubleTap([200, 100]);
  await expect.element(page.getByText("Apply")).toBeVisible();
  await hand.tap([60, 200]);
  await vi.waitFor(() => expect(onApply).toHaveBeenCalledOnce());
});

test("a tap after a double tap works on the page that has just appeared", async () => {
  const onApply = vi.fn();
  await render(<Steps onApply={onApply} />);
  await hand.doubleTap([120, 150]);
  await hand.tap([120, 150]);
  await vi.waitFor(() => expect(onApply).toHaveBeenCalledOnce());
});

function Levels() {
  const [level, setLevel] = useState(3);
  return (
    <PageStack shownPage={`level ${level}`} slide="right">
      {[1, 2, 3].map((each) => (
        <StackedPage key={each} name={`level ${each}`}>
          <BackButton itemId="back" onPress={() => setLevel(each - 1)} />
          {`Level ${each}`}
        </StackedPage>
      ))}
    </PageStack>
  );
}

test("a double tap on Back goes back one page, and the next tap another one", async () => {
  await render(
    <TextsProvider texts={texts}>
      <div style={{ height: 300 }}>
        <Levels />
      </div>
    </TextsProvider>,
  );
  const { x, y } = page.getByRole("button", { name: "Back" }).element().getBoundingClientRect();
  await hand.doubleTap([x + 10, y + 10]);
  await expect.element(page.getByText("Level 2")).toBeVisible();
  await hand.tap([x + 10, y + 10]);
  await expect.element(page.getByText("Level 1")).toBeVisible();
});
