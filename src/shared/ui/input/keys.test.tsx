import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { loadTexts } from "../../text/texts.ts";
import { MessageBox } from "../MessageBox.tsx";
import { Messages } from "../Messages.ts";
import { ignoreStrayKeys, MIN_TIME_TO_NOTICE_MS } from "./keys.ts";

const texts = await loadTexts("english");

ignoreStrayKeys(".own");

/** A button with the focus. When it is pressed, another button replaces it, and gets the focus. */
function Button({ next, onPress }: { next: string; onPress: (name: string) => void }) {
  const [name, setName] = useState("Delete");
  const press = () => {
    onPress(name);
    setName(next);
  };
  return (
    <div className="own">
      <button key={name} type="button" ref={(button) => button?.focus()} onClick={press}>
        {name}
      </button>
    </div>
  );
}

test.each(["Yes", "Delete"])(
  'a held key presses a button only once, even if "%s" replaces it',
  async (next) => {
    const onPress = vi.fn();
    await render(<Button next={next} onPress={onPress} />);
    await userEvent.keyboard("{Enter>5/}");
    expect(onPress.mock.calls).toEqual([["Delete"]]);
    await userEvent.keyboard("{Enter}");
    expect(onPress.mock.calls).toEqual([["Delete"], [next]]);
  },
);

test.each([
  ["a keyboard", () => userEvent.keyboard(" a comment{Enter}")],
  ["a phone, whose keyboard then disappears", () => hand.tap([20, 20])],
])(
  "a message that appears while the user types on %s isn't answered by accident",
  async (_, goOn) => {
    const messages = new Messages(() => texts);
    await render(
      <div className="own">
        <textarea aria-label="Comment" />
        <MessageBox messages={messages} />
      </div>,
    );
    await userEvent.type(page.getByLabelText("Comment"), "Half");
    const answer = messages.alert("", "Not saved");
    await expect.element(page.getByRole("button", { name: "OK" })).toHaveFocus();
    await goOn();
    await expect.element(page.getByText("Not saved")).toBeVisible();
    const { x, y } = page.getByRole("button", { name: "OK" }).element().getBoundingClientRect();
    // Users who tap again and again have seen the message after some time.
    for (let tap = 0; tap < 5; tap++) {
      await hand.tap([x + 5, y + 5]);
      await new Promise((resolve) => setTimeout(resolve, MIN_TIME_TO_NOTICE_MS / 3));
    }
    expect(await answer).toBe("ok");
  },
);

test("a tap counts in the dialog in which the user has just typed, even if it contains an editor", async () => {
  const onSave = vi.fn();
  const fill = (place: HTMLElement | null) => {
    if (!place || place.shadowRoot) return;
    place.attachShadow({ mode: "open" }).append(document.createElement("textarea"));
  };
  await render(
    <div className="own">
      <dialog open>
        <div ref={fill} />
        <button type="button" onClick={onSave}>
          Save
        </button>
      </dialog>
    </div>,
  );
  await userEvent.type(page.getByRole("textbox"), "a");
  await hand.tap(page.getByRole("button", { name: "Save" }));
  await vi.waitFor(() => expect(onSave).toHaveBeenCalledOnce());
});

test.each<[key: string, thing: string, times: number]>([
  ["Enter", "textbox", 1],
  ["Enter", "textarea", 5],
  ["Escape", "textbox", 1],
  [" ", "textbox", 5],
  [" ", "treegrid", 1],
])("keydown events of a held %j key on a %s: %i", async (key, thing, times) => {
  const onKeyDown = vi.fn();
  const grid = { role: "treegrid", tabIndex: 0, "aria-label": "treegrid" };
  await render(
    <div className="own">
      <input aria-label="textbox" />
      <textarea aria-label="textarea" />
      <div {...grid} />
    </div>,
  );
  const element = page.getByLabelText(thing).element() as HTMLElement;
  element.focus();
  element.addEventListener("keydown", onKeyDown);
  await userEvent.keyboard(`{${key}>5/}`);
  expect(onKeyDown).toHaveBeenCalledTimes(times);
});

test.each([
  [
    "accepts a word of an input method only reaches the field",
    { keyCode: 229, isComposing: true },
    0,
  ],
  ["accepts a word of an input method in Safari only reaches the field", { keyCode: 229 }, 0],
  ["comes from an on-screen keyboard also reaches the page", { keyCode: 13, isComposing: true }, 1],
])("an Enter key that %s", async (_, about, times) => {
  const [onKeyDown, onFieldKey] = [vi.fn(), vi.fn()];
  await render(
    <div className="own">
      <input aria-label="Name" onKeyDown={onKeyDown} />
    </div>,
  );
  const field = page.getByRole("textbox", { name: "Name" }).element();
  field.addEventListener("keydown", onFieldKey);
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...about }));
  expect([onFieldKey.mock.calls.length, onKeyDown.mock.calls.length]).toEqual([1, times]);
});
