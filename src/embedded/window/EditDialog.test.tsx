import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand, tapLater } from "../../../tests/hand.ts";
import { Radio } from "../controls/choices/Radio.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DialogExchange } from "./DialogExchange.ts";
import { EditDialog } from "./EditDialog.tsx";

const texts = await loadEmbeddedTexts("english");
const options = ["Benelux", "France"].map((name) => ({ value: name, label: name }));

async function openDialog(
  read: () => Promise<void>,
  content = <Select label="Region" options={options} />,
  around = document.body,
) {
  const exchange = new DialogExchange(read);
  const onClose = vi.fn();
  const write = vi.fn(async () => {});
  const { unmount } = await render(
    <EmbeddedTextsProvider texts={texts}>
      <EditDialog
        exchange={exchange}
        className="a-dialog"
        classPrefix="a"
        title="Regions"
        draft={undefined}
        onSave={() => exchange.save(write)}
        onClose={onClose}
      >
        {content}
      </EditDialog>
    </EmbeddedTextsProvider>,
    { container: around.appendChild(document.createElement("div")) },
  );
  return { onClose, write, unmount };
}

test("a dialog whose data could not be loaded can't be saved until a retry succeeds", async () => {
  const read = vi.fn(async () => {});
  read.mockRejectedValueOnce({ message: "No line." });
  const { onClose, write } = await openDialog(read);
  await expect.element(page.getByRole("alert")).toHaveTextContent("No line.");
  await expect.element(page.getByRole("button", { name: "OK" })).toBeDisabled();
  await page.getByRole("button", { name: "Try Again" }).click();
  await expect.element(page.getByRole("button", { name: "OK" })).toBeEnabled();
  // The "Try Again" button, which had the focus, is gone.
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(write).toHaveBeenCalledOnce();
});

test.each([
  ["while the dialog was loading", ""],
  ["partly while the dialog was loading", "nce"],
])("Enter doesn't save right after a search that was typed %s", async (_, taken) => {
  let answer = () => {};
  const reading = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const { write } = await openDialog(() => reading);
  await expect.element(page.getByRole("region", { name: "Regions" })).toHaveFocus();
  // Keys from the test runner could arrive too late on a busy machine.
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  for (const key of "fra") press(key);
  answer();
  await vi.waitFor(() => expect(document.activeElement).toBeInstanceOf(HTMLInputElement), 1000);
  for (const key of [...taken, "Enter", "Enter"]) press(key);
  expect(write).not.toHaveBeenCalled();
  // By now, the user has seen the selected option.
  await new Promise((resolve) => setTimeout(resolve, 700));
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => write.mock.calls.length).toBe(1);
});

test("a finger that drags the title fires pointer events, so that the page can move its window", async () => {
  await openDialog(async () => {});
  const title = page.getByText("Regions").element();
  const events: string[] = [];
  for (const name of ["pointermove", "pointercancel", "pointerup"] as const) {
    title.addEventListener(name, () => events.push(name));
  }
  const places = [10, 30, 50, 70, 90, 110].map((y) => [20, y] as const);
  await hand.fingerOn(title).drag([20, 5], ...places);
  await expect.poll(() => events.at(-1)).toBe("pointerup");
  expect(events).not.toContain("pointercancel");
});

test("the user can cancel with the mouse while the server is slow", async () => {
  const { onClose } = await openDialog(() => new Promise(() => undefined));
  await expect.element(page.getByRole("status")).toBeVisible();
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(onClose).toHaveBeenCalledOnce();
});

test("while a dialog saves, its fields can't be focused, so the keyboard can't change them", async () => {
  const { write } = await openDialog(async () => {}, <input type="checkbox" />);
  write.mockReturnValue(new Promise(() => undefined));
  const checkbox = page.getByRole("checkbox").element() as HTMLElement;
  await expect.poll(() => document.activeElement).toBe(checkbox);
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("status")).toBeVisible();
  checkbox.focus();
  expect(document.activeElement).not.toBe(checkbox);
});

test("leaving a dialog while it saves needs no confirmation, and the page shows a later refusal", async () => {
  const fireEvent = vi.fn();
  vi.stubGlobal("GlobalEvents", { fireEvent });
  let refuse = (_: object) => {};
  const saving = new Promise<void>((_, reject) => {
    refuse = reject;
  });
  const onClose = vi.fn();
  const { unmount } = await render(
    <EmbeddedTextsProvider texts={texts}>
      <NameDialog onClose={onClose} write={() => saving} />
    </EmbeddedTextsProvider>,
  );
  await userEvent.keyboard("!{Enter}{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
  await unmount();
  refuse({ message: "Not now." });
  await expect.poll(() => fireEvent.mock.calls).toEqual([["error", { msg: "Not now." }]]);
  expect(onClose).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});

test("a window that is slow to close is closed only once, and saves only once", async () => {
  let finish = () => {};
  const write = vi.fn(async () => {});
  write.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  const left = vi.fn();
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <NameDialog onClose={left} write={write} />
    </EmbeddedTextsProvider>,
  );
  await userEvent.keyboard("!{Enter}{Escape}");
  finish();
  await expect.element(page.getByRole("status")).not.toBeInTheDocument();
  expect(left).toHaveBeenCalledOnce();
  const button = page.getByRole("button", { name: "OK" });
  for (const _ of [1, 2])
    button.element().dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect(write).toHaveBeenCalledOnce();
  // The dialog is still open, so its button must work again.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await button.dblClick();
  expect(left).toHaveBeenCalledTimes(2);
  expect(write).toHaveBeenCalledTimes(2);
});

test("a click on a window that is fading out doesn't save again, even if a busy page handles it late", async () => {
  let finish = () => {};
  const write = vi.fn(async () => {});
  write.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <NameDialog onClose={vi.fn()} write={write} />
    </EmbeddedTextsProvider>,
  );
  await userEvent.keyboard("!{Enter}");
  await expect.poll(() => write.mock.calls.length).toBe(1);
  const { left, top } = page.getByRole("button", { name: "OK" }).element().getBoundingClientRect();
  await tapLater([left + 5, top + 5], 100);
  finish();
  await new Promise((resolve) => setTimeout(resolve));
  const end = performance.now() + 1000;
  while (performance.now() < end);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(write).toHaveBeenCalledOnce();
});

test("a dialog without fields gets the keys, also after a retry", async () => {
  const read = vi.fn(async () => {});
  read.mockRejectedValueOnce({ message: "No line." });
  const { onClose } = await openDialog(read, <p>Nothing to enter.</p>);
  await page.getByRole("button", { name: "Try Again" }).click();
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
});

test("Escape closes an open list first, then the dialog", async () => {
  const { onClose } = await openDialog(async () => {});
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(page.getByRole("option", { name: "France" })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("option")).not.toBeInTheDocument();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
});

test("Enter doesn't save while a list has no option for the typed text", async () => {
  const { write } = await openDialog(async () => {});
  await userEvent.keyboard("Frankreich");
  await expect.element(page.getByText(texts.MEMBER_SEARCH_NO_RESULTS).first()).toBeVisible();
  await userEvent.keyboard("{Enter}");
  expect(write).not.toHaveBeenCalled();
});

/** Reads a name, which the user can then change. */
function NameDialog({ onClose, write }: { onClose: () => void; write?: () => Promise<void> }) {
  const [name, setName] = useState<string>();
  const [exchange] = useState(() => new DialogExchange(async () => setName("Benelux")));
  return (
    <EditDialog
      exchange={exchange}
      className="a-dialog"
      classPrefix="a"
      title="Name"
      draft={name}
      onSave={async () => (write ? exchange.save(write) : false)}
      onClose={onClose}
    >
      {name !== undefined && <TextBox aria-label="Name" value={name} onChange={setName} />}
      <button type="button">More</button>
    </EditDialog>
  );
}

test("Escape, the Cancel button and closing the page ask the user before unsaved input is lost", async () => {
  const onClose = vi.fn();
  const onPageKey = vi.fn();
  await render(
    <EmbeddedTextsProvider texts={texts}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the host page closes its window with a key. */}
      <div onKeyDown={onPageKey}>
        <NameDialog onClose={onClose} />
      </div>
    </EmbeddedTextsProvider>,
  );
  const field = page.getByRole("textbox", { name: "Name" });
  const isPageFree = () => dispatchEvent(new Event("beforeunload", { cancelable: true }));
  // The first field gets the focus, although it appeared after the button.
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("{End}");
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(onClose).toHaveBeenCalledOnce();
  expect(isPageFree()).toBe(true);

  await field.click();
  await userEvent.keyboard("{End}!");
  onPageKey.mockClear();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Discard your changes?")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(field).toHaveFocus();
  expect(onPageKey).not.toHaveBeenCalled();
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "Keep Editing" }).click();
  expect(isPageFree()).toBe(false);
  expect(onClose).toHaveBeenCalledOnce();

  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "Discard" }).click();
  expect(onClose).toHaveBeenCalledTimes(2);
  // The page may only have hidden the dialog.
  expect(isPageFree()).toBe(true);
});

test("dialogs inside a form of the page don't submit it, and have separate radio buttons", async () => {
  const form = document.body.appendChild(document.createElement("form"));
  const onSubmit = vi.fn((event: Event) => event.preventDefault());
  form.append(document.createElement("button"));
  form.addEventListener("submit", onSubmit);
  const choice = <Radio name="dates" label="Auto" checked onChange={vi.fn()} />;
  await openDialog(async () => {}, choice, form);
  const { onClose } = await openDialog(async () => {}, choice, form);
  const choices = page.getByRole("radio", { name: "Auto" });
  await expect.element(choices.first()).toBeChecked();
  await expect.element(choices.last()).toBeChecked();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(onSubmit).not.toHaveBeenCalled();
  form.remove();
});

test("the page doesn't scroll when a closed dialog returns the focus to it", async () => {
  const place = document.body.appendChild(document.createElement("div"));
  place.innerHTML = `<button>Edit</button><p style="height: 3000px"></p><div style="position: fixed"></div>`;
  const opener = place.querySelector("button");
  opener?.focus();
  scrollTo(0, 700);
  const around = place.querySelector("div") ?? undefined;
  const { unmount } = await openDialog(async () => {}, undefined, around);
  await unmount();
  expect(document.activeElement).toBe(opener);
  expect(scrollY).toBe(700);
  place.remove();
});
