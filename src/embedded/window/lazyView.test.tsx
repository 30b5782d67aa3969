import { type ReactNode, useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DialogExchange } from "./DialogExchange.ts";
import { EditDialog } from "./EditDialog.tsx";
import { lazyView } from "./lazyView.tsx";

const texts = await loadEmbeddedTexts("english");
const show = (view: ReactNode) =>
  render(<EmbeddedTextsProvider texts={texts}>{view}</EmbeddedTextsProvider>);

type Props = { onClose?: () => void; hostContainer?: object; children?: ReactNode };

const Content = ({ children = "Here" }: Props) => <p>{children}</p>;

/** Creates a view whose code fails to load this many times. */
function makePart(failures: number) {
  const load = vi.fn(async () => ({ Content }));
  for (let count = 0; count < failures; count += 1) load.mockRejectedValueOnce(new TypeError());
  return { load, View: lazyView(load, "Content") };
}

test("a view that can't be loaded offers a retry, and then appears at once wherever it is shown", async () => {
  const { load, View } = makePart(2);
  const { unmount } = await show(<View />);
  const retry = page.getByRole("button", { name: "Try Again" });
  await retry.click();
  await expect.element(page.getByText(texts.RELOAD_NEEDED)).toBeVisible();
  await retry.click();
  await expect.element(page.getByText("Here")).toBeVisible();
  await unmount();
  await show(<View />);
  expect(page.getByText("Here").query()).not.toBeNull();
  expect(load).toHaveBeenCalledTimes(3);
});

test("a window can be closed while its view is still loading", async () => {
  const onClose = vi.fn();
  const View = lazyView(() => new Promise<{ Content: typeof Content }>(() => {}), "Content");
  await show(<View onClose={onClose} />);
  await userEvent.keyboard("{Escape}");
  await page.getByRole("button", { name: "Close" }).click();
  expect(onClose).toHaveBeenCalledTimes(2);
});

test("a view that loads too slowly offers a retry, and appears as soon as it has loaded", async () => {
  let arrive = () => {};
  const View = lazyView(
    () =>
      new Promise<{ Content: typeof Content }>((resolve) => {
        arrive = () => resolve({ Content });
      }),
    "Content",
  );
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  await show(<View />);
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  await expect.element(page.getByRole("button", { name: "Try Again" })).toBeVisible();
  arrive();
  await expect.element(page.getByText("Here")).toBeVisible();
});

test("a window can be closed if the state around its view could not be loaded", async () => {
  const hostContainer = {
    close: vi.fn(),
    onCalloutCancel() {
      this.close();
    },
  };
  const [State, View] = [makePart(1).View, makePart(0).View];
  await show(
    <State>
      <View hostContainer={hostContainer} />
    </State>,
  );
  await page.getByRole("button", { name: "Close" }).click();
  expect(hostContainer.close).toHaveBeenCalledOnce();
});

test("a window can be closed if its view could not be loaded and only the state knows how to close it", async () => {
  const onClose = vi.fn();
  const [State, View] = [makePart(0).View, makePart(1).View];
  await show(
    <State onClose={onClose}>
      <View />
    </State>,
  );
  await page.getByRole("button", { name: "Close" }).click();
  expect(onClose).toHaveBeenCalledOnce();
});

type NoteProps = { note: string; onSave: (text: string) => unknown; onClose: () => void };

function NoteDialog({ note, onSave, onClose }: NoteProps) {
  const [exchange] = useState(() => new DialogExchange());
  const [text, setText] = useState(note);
  return (
    <EditDialog
      exchange={exchange}
      className="a-dialog"
      classPrefix="a"
      title="Note"
      draft={text}
      onSave={() => exchange.save(async () => onSave(text))}
      onClose={onClose}
    >
      <TextBox aria-label="Note" value={text} onChange={setText} />
    </EditDialog>
  );
}

const NoteView = lazyView(
  async () => ({ NoteDialog }),
  "NoteDialog",
  ({ note }) => [note],
);

test("a dialog starts again with other values, but not with those that it is saving", async () => {
  const onClose = vi.fn();
  const saved: string[] = [];
  const draw = (text: string) => (
    <EmbeddedTextsProvider texts={texts}>
      <NoteView note={text} onSave={save} onClose={onClose} />
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw("One"));
  function save(text: string) {
    saved.push(text);
    // The page passes the new text at once.
    void rerender(draw(text));
  }
  const field = page.getByRole("textbox");
  await field.fill("Mine");
  await rerender(draw("One"));
  await expect.element(field).toHaveValue("Mine");
  await rerender(draw("Two"));
  await expect.element(field).toHaveValue("Two");
  await field.fill("Three");
  await page.getByRole("button", { name: "OK" }).click();
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(saved).toEqual(["Three"]);
});

test("a dialog that the page keeps open ignores its own saved values, but starts again with others", async () => {
  const onClose = vi.fn();
  const draw = (text: string) => (
    <EmbeddedTextsProvider texts={texts}>
      <NoteView note={text} onSave={vi.fn()} onClose={onClose} />
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw("One"));
  const field = page.getByRole("textbox");
  await field.fill("Mine");
  await page.getByRole("button", { name: "OK" }).click();
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  await field.fill("Mine and more");
  await rerender(draw("Mine"));
  await expect.element(field).toHaveValue("Mine and more");
  await rerender(draw("Another"));
  await expect.element(field).toHaveValue("Another");
});

test("a dialog that the user left while it was saving starts again with the page's next values", async () => {
  const onSave = vi.fn(() => new Promise(() => {}));
  const onClose = vi.fn();
  const draw = (text: string) => (
    <EmbeddedTextsProvider texts={texts}>
      <NoteView note={text} onSave={onSave} onClose={onClose} />
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw("One"));
  const field = page.getByRole("textbox");
  await field.fill("Mine");
  await page.getByRole("button", { name: "OK" }).click();
  await page.getByRole("button", { name: "Cancel" }).click();
  expect([onSave, onClose].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  await rerender(draw("Another"));
  await expect.element(field).toHaveValue("Another");
});
