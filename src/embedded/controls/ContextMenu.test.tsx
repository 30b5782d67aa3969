import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import "../../shared/ui/design.css";
import { ContextMenu, type MenuEntry } from "./ContextMenu.tsx";

const act = () => undefined;
const entries: readonly MenuEntry[] = [
  { text: "Sort", act },
  { text: "Not Now" },
  "line",
  {
    text: "Mix",
    items: [
      { text: "Column", act },
      { text: "Row", act },
    ],
  },
  { text: "Mean", act },
  { text: "Remove", act },
];

function Sample({ onChoose }: { onChoose: (text: string) => void }) {
  const [button, setButton] = useState<Element>();
  return (
    <>
      <button type="button" onClick={({ currentTarget }) => setButton(currentTarget)}>
        Open
      </button>
      {button && (
        <ContextMenu
          label="Column"
          entries={entries}
          beside={button}
          onSelect={({ text }) => onChoose(text)}
          onClose={() => setButton(undefined)}
        />
      )}
    </>
  );
}

const focused = () => document.activeElement?.textContent.trim();

test("the keyboard moves through a menu and its submenus, and Escape returns to the button", async () => {
  const onChoose = vi.fn();
  await render(<Sample onChoose={onChoose} />);
  await hand.click(page.getByText("Open"));
  await expect.poll(focused).toBe("Sort");
  for (const [key, text] of [
    // Skips the disabled item and the separator.
    ["{ArrowDown}", "Mix"],
    ["{ArrowRight}", "Column"],
    ["{ArrowUp}", "Row"],
    ["{ArrowLeft}", "Mix"],
    ["r", "Remove"],
    ["{ArrowDown}", "Sort"],
    ["me", "Mean"],
    ["{End}", "Remove"],
  ] as const) {
    await userEvent.keyboard(key);
    await expect.poll(focused).toBe(text);
  }
  await hand.press("Enter");
  expect(onChoose.mock.calls).toEqual([["Remove"]]);
  await hand.press("Escape");
  await expect.poll(focused).toBe("Open");
});

test("if a menu opens below a resting pointer, the first item keeps the focus until the pointer moves", async () => {
  await render(<Sample onChoose={() => undefined} />);
  await hand.click(page.getByText("Open"));
  const item = page.getByRole("menuitem", { name: "Mean" });
  await item.hover({ position: { x: 40, y: 12 } });
  await hand.press("Escape", "Enter");
  await expect.element(item).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(focused()).toBe("Sort");
  await item.hover({ position: { x: 44, y: 12 } });
  await expect.poll(focused).toBe("Mean");
});

test("the pointer opens a submenu, whose items can then be clicked", async () => {
  const onChoose = vi.fn();
  await render(<Sample onChoose={onChoose} />);
  await hand.click(page.getByText("Open"));
  await page.getByRole("menuitem", { name: "Mix" }).hover();
  await hand.click(page.getByRole("menuitem", { name: "Column" }));
  expect(onChoose.mock.calls).toEqual([["Column"]]);
});
