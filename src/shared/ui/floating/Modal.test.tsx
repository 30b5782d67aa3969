import { type MouseEvent as ReactMouseEvent, useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand, tapLater } from "../../../../tests/hand.ts";
import { loadTexts } from "../../text/texts.ts";
import { LoadMask } from "../LoadMask.ts";
import { LoadMaskView } from "../LoadMaskView.tsx";
import { MessageBox } from "../MessageBox.tsx";
import { Messages } from "../Messages.ts";
import { TextsProvider } from "../TextsContext.tsx";
import { FloatingLayer, FloatingLayersProvider } from "./FloatingLayer.tsx";
import { FloatingLayers } from "./FloatingLayers.ts";
import { Modal } from "./Modal.tsx";
import "../design.css";
import { ignoreStrayTaps } from "../input/taps.ts";

const texts = await loadTexts("english");
ignoreStrayTaps("body");

test("a tap beside a message box closes it and doesn't reach the page below", async () => {
  const messages = new Messages(() => texts);
  const onBeneath = vi.fn();
  await render(
    <>
      <button type="button" style={{ position: "fixed", inset: 0 }} onClick={onBeneath}>
        Beneath
      </button>
      <MessageBox messages={messages} />
    </>,
  );
  const answer = messages.confirm("", "Sure?");
  await expect.element(page.getByRole("alertdialog")).toBeVisible();
  await nextFrames();

  // At a position where no previous test has tapped. Otherwise, the browser would report a double tap.
  await hand.tap([40, 700]);
  expect(await answer).toBe(false);
  await expect.element(page.getByRole("alertdialog")).not.toBeInTheDocument();
  expect(onBeneath).not.toHaveBeenCalled();

  await nextFrames();
  await hand.tap([20, 20]);
  await vi.waitFor(() => expect(onBeneath).toHaveBeenCalledOnce());
});

test("a message box takes the focus, and returns it after the Escape key", async () => {
  const messages = new Messages(() => texts);
  await render(
    <>
      <input aria-label="Name" />
      <MessageBox messages={messages} />
    </>,
  );
  const field = page.getByLabelText("Name");
  await field.click();
  const answer = messages.alert("", "Not <b>found</b>");
  await expect.element(page.getByRole("button", { name: "OK" })).toHaveFocus();

  await userEvent.keyboard("{Escape}");
  expect(await answer).toBeUndefined();
  await expect.element(field).toHaveFocus();
});

test("a message that replaces another one takes the focus again, and Enter answers it", async () => {
  const messages = new Messages(() => texts);
  await render(<MessageBox messages={messages} />);
  void messages.alert("", "Not saved");
  await expect.element(page.getByRole("button", { name: "OK" })).toHaveFocus();
  // The new focus makes screen readers read the message.
  const focused = vi.fn();
  document.addEventListener("focusin", focused, { once: true });
  void messages.alert("", "The server was not found");
  await vi.waitFor(() => expect(focused).toHaveBeenCalled());

  const answer = messages.ask("Lost Connection", "", [{ id: "again", text: "Reconnect" }]);
  await expect.element(page.getByRole("button", { name: "Reconnect" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("again");
});

test("a very long message and its buttons fit on the screen", async () => {
  const messages = new Messages(() => texts);
  await render(<MessageBox messages={messages} />);
  const answer = messages.alert("", "One line more. ".repeat(400));
  // Measures the box, not its button. The button has the focus, and browsers scroll it into view anyway.
  const box = () => document.querySelector(".message-box")?.getBoundingClientRect();
  await expect.poll(() => box()?.top).toBeGreaterThan(0);
  expect(box()?.bottom).toBeLessThan(innerHeight);
  await userEvent.keyboard("{Escape}");
  await answer;
});

test("the Escape key can go back within a dialog several times without closing it", async () => {
  const goBack = vi.fn();
  await render(
    <Modal aria-label="Steps" onDismiss={() => {}} onBack={goBack}>
      <button type="button">Step</button>
    </Modal>,
  );
  for (const count of [1, 2, 3]) {
    await userEvent.keyboard("{Escape}");
    await expect.poll(() => goBack.mock.calls.length).toBe(count);
    await expect.element(page.getByRole("button", { name: "Step" })).toBeVisible();
  }
});

test("the load mask blocks keys and taps, and messages appear above it", async () => {
  const mask = new LoadMask();
  const messages = new Messages(() => texts);
  const onBeneath = vi.fn();
  await render(
    <TextsProvider texts={texts}>
      <button type="button" style={{ position: "fixed", inset: 0 }} onClick={onBeneath}>
        Beneath
      </button>
      <LoadMaskView mask={mask} />
      <MessageBox messages={messages} />
    </TextsProvider>,
  );
  page.getByText("Beneath").element().focus();
  const release = mask.show("Saving");
  await expect.element(page.getByText("Saving")).toBeInTheDocument();

  await userEvent.keyboard("{Escape}{Escape}{Enter}");
  await hand.tap([20, 20]);
  const answer = messages.alert("", "Session expired");
  await page.getByRole("button", { name: "OK" }).click();
  expect(await answer).toBe("ok");
  expect(onBeneath).not.toHaveBeenCalled();

  release();
  await expect.element(page.getByText("Saving")).not.toBeInTheDocument();
  await nextFrames();
  // At another position. Otherwise, the browser would report a double tap.
  await hand.tap([60, 200]);
  await vi.waitFor(() => expect(onBeneath).toHaveBeenCalledOnce());
});

function Menu({ name = "Menu" }) {
  const [isOpen, setIsOpen] = useState(true);
  return (
    isOpen && (
      <FloatingLayer label={name} onClose={() => setIsOpen(false)}>
        {name}
      </FloatingLayer>
    )
  );
}

test("leaving a page closes its floating layers", async () => {
  const layers = new FloatingLayers();
  await render(
    <FloatingLayersProvider value={layers}>
      <Menu />
    </FloatingLayersProvider>,
  );
  await expect.element(page.getByText("Menu")).toBeVisible();
  layers.closeAll();
  await expect.element(page.getByText("Menu")).not.toBeInTheDocument();
});

test("going back closes the topmost layer, then the one below", async () => {
  const layers = new FloatingLayers();
  expect(layers.dismissTopLayer).toBeUndefined();
  await render(
    <FloatingLayersProvider value={layers}>
      <Menu />
      <Menu name="Question" />
    </FloatingLayersProvider>,
  );
  layers.dismissTopLayer?.();
  await expect.element(page.getByText("Question")).not.toBeInTheDocument();
  await expect.element(page.getByText("Menu")).toBeVisible();
  layers.dismissTopLayer?.();
  await expect.element(page.getByText("Menu")).not.toBeInTheDocument();
});

type OpenerProps = { onOpen?: () => void; onInside: (event: ReactMouseEvent) => void };

function Opener({ onOpen, onInside }: OpenerProps) {
  const [isOpen, setIsOpen] = useState(false);
  const open = () => {
    onOpen?.();
    setIsOpen(true);
  };
  const fill = { position: "fixed", inset: 0 } as const;
  return (
    <>
      <button type="button" style={fill} onClick={open}>
        Open
      </button>
      {isOpen && (
        <Modal aria-label="Layer">
          <button type="button" style={fill} onClick={onInside}>
            Inside
          </button>
        </Modal>
      )}
    </>
  );
}

const BUSY_MS = 1500;

function work(): void {
  const end = performance.now() + BUSY_MS;
  while (performance.now() < end);
}

/** Blocks the page right after the next frame, before everything else that waits for the frame. */
function workOnceDrawn(): void {
  requestAnimationFrame(() => void scheduler.postTask(work, { priority: "user-blocking" }));
}

test.each([
  ["before a dialog is visible doesn't press a button in it", work, ["late"]],
  ["after a dialog has become visible presses a button in it", workOnceDrawn, ["early", "late"]],
])("on a busy page, a tap %s", async (_, onOpen, expected) => {
  const taps: string[] = [];
  const note = ({ clientX }: ReactMouseEvent) => taps.push(clientX > 100 ? "early" : "late");
  await render(<Opener onOpen={onOpen} onInside={note} />);
  await tapLater([200, 300], BUSY_MS / 3);
  const click = new MouseEvent("click", { bubbles: true });
  page.getByText("Open").element().dispatchEvent(click);
  await new Promise((resolve) => setTimeout(resolve, BUSY_MS));
  await hand.tap([40, 100]);
  await vi.waitFor(() => expect(taps).toContain("late"));
  expect(taps).toEqual(expected);
});

test("a press that started before a dialog opened doesn't press a button in it", async () => {
  const onInside = vi.fn();
  await render(<Opener onInside={onInside} />);
  const finger = hand.fingerOn(page.getByText("Open"));
  await finger.press([200, 600]);
  const click = new MouseEvent("click", { bubbles: true });
  page.getByText("Open").element().dispatchEvent(click);
  await expect.element(page.getByRole("dialog", { name: "Layer" })).toBeVisible();
  await nextFrames();
  await finger.lift();
  await hand.tap([60, 200]);
  await vi.waitFor(() => expect(onInside).toHaveBeenCalled());
  expect(onInside).toHaveBeenCalledOnce();
});

test("the second half of a double tap does nothing in the dialog that the first half has opened", async () => {
  const onInside = vi.fn();
  await render(<Opener onInside={onInside} />);
  await hand.doubleTap([200, 600]);
  await hand.tap([60, 200]);
  await vi.waitFor(() => expect(onInside).toHaveBeenCalledOnce());
});

function Closer({ onBeneath }: { onBeneath: () => void }) {
  const [isOpen, setIsOpen] = useState(true);
  const fill = { position: "fixed", inset: 0 } as const;
  return (
    <>
      <button type="button" style={fill} onClick={onBeneath}>
        Beneath
      </button>
      {isOpen && (
        <Modal aria-label="Layer">
          <button type="button" style={fill} onClick={() => setIsOpen(false)}>
            Apply
          </button>
        </Modal>
      )}
    </>
  );
}

test("the second half of a double tap does nothing below the dialog that the first half has closed", async () => {
  const onBeneath = vi.fn();
  await render(<Closer onBeneath={onBeneath} />);
  await hand.doubleTap([200, 600]);
  await hand.tap([60, 200]);
  await vi.waitFor(() => expect(onBeneath).toHaveBeenCalledOnce());
});

/** Waits until new content is drawn, because earlier taps are ignored. */
async function nextFrames(): Promise<void> {
  for (let count = 0; count < 2; count += 1) await new Promise(requestAnimationFrame);
}
