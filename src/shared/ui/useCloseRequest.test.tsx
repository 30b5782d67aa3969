import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { Modal } from "./floating/Modal.tsx";
import { useCloseRequest } from "./useCloseRequest.ts";

function Part({ name, onClose }: { name: string; onClose: () => void }) {
  useCloseRequest(onClose);
  return <p>{name}</p>;
}

/** Each button opens one more element or dialog, which Escape closes. */
function Parts() {
  const [names, setNames] = useState<readonly string[]>([]);
  const close = () => setNames((before) => before.slice(0, -1));
  return (
    <>
      {["Chosen", "Grid", "Dialog"].map((name) => (
        <button key={name} type="button" onClick={() => setNames([...names, name])}>
          Open {name}
        </button>
      ))}
      {names.map((name) =>
        name === "Dialog" ? (
          <Modal key={name} onDismiss={close}>
            <p>{name}</p>
          </Modal>
        ) : (
          <Part key={name} name={name} onClose={close} />
        ),
      )}
    </>
  );
}

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["with a `CloseWatcher`", Reflect.get(window, "CloseWatcher")],
  ["without a `CloseWatcher`", undefined],
])("the Escape key closes what was opened last, in browsers %s", async (_, watcher) => {
  vi.stubGlobal("CloseWatcher", watcher);
  await render(<Parts />);
  for (const name of ["Chosen", "Grid", "Dialog"]) {
    await hand.click(page.getByRole("button", { name: `Open ${name}` }));
  }
  const paragraphs = page.getByRole("paragraph");
  const readShown = () => paragraphs.elements().map(({ textContent }) => textContent);
  for (const shown of [["Chosen", "Grid"], ["Chosen"], []]) {
    await hand.press("Escape");
    await expect.poll(readShown).toEqual(shown);
  }
});
