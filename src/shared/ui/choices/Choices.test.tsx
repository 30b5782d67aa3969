import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Choice, Choices } from "./Choices.tsx";
import "../design.css";

function Members({ isSingle = false }) {
  const [chosen, setChosen] = useState(["Cork"]);
  const choose = (name: string) => setChosen(isSingle ? [name] : [...chosen, name]);
  return (
    <>
      <Choices label="Stores">
        {["Dublin", "Cork", "Ghent"].map((name) => (
          <Choice
            key={name}
            text={name}
            isSingle={isSingle}
            checked={chosen.includes(name)}
            onChoose={() => choose(name)}
            end={<button type="button">Pin {name}</button>}
          />
        ))}
      </Choices>
      <button type="button">Done</button>
      <output>{chosen.join()}</output>
    </>
  );
}

test("a list is a single stop for the Tab key, and arrow keys move within it", async () => {
  await render(<Members />);
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByLabelText("Cork")).toHaveFocus();
  await userEvent.keyboard("{ArrowDown} ");
  await expect.element(page.getByRole("status")).toHaveTextContent("Cork,Ghent");

  await userEvent.keyboard("{ArrowRight}{Home}");
  await expect.element(page.getByText("Pin Dublin")).toHaveFocus();
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByText("Done")).toHaveFocus();
});

test("arrow keys move past radio buttons without selecting them", async () => {
  await render(<Members isSingle />);
  await userEvent.keyboard("{Tab}{ArrowDown}");
  await expect.element(page.getByLabelText("Ghent")).toHaveFocus();
  await expect.element(page.getByRole("status")).toHaveTextContent("Cork");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("status")).toHaveTextContent("Ghent");
});

test("Alt or Cmd with an arrow key still goes back in the browser", async () => {
  await render(<Members />);
  await userEvent.keyboard("{Tab}");
  const isLeft = (keys: KeyboardEventInit) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key: "ArrowLeft", bubbles: true, cancelable: true, ...keys }),
    );
  expect([{ altKey: true }, { metaKey: true }, {}].map(isLeft)).toEqual([true, true, false]);
});

test("a double click on a name doesn't select its letters", async () => {
  const onSelect = vi.fn();
  addEventListener("selectstart", onSelect, { once: true });
  await render(<Members />);
  await userEvent.dblClick(page.getByText("Ghent", { exact: true }).first());
  expect(onSelect).not.toHaveBeenCalled();
});
