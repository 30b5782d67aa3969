import { type ReactNode, useRef, useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { useRestoreLostFocus } from "./useRestoreLostFocus.ts";

function Part({ children }: { children: ReactNode }) {
  const part = useRef<HTMLElement>(null);
  useRestoreLostFocus(part);
  return (
    <section ref={part} aria-label="Part">
      {children}
    </section>
  );
}

function Names() {
  const [names, setNames] = useState(["Benelux", "France", "Iberia"]);
  const remove = (name: string) => setNames(names.filter((other) => other !== name));
  return (
    <Part>
      {names.map((name) => (
        <button key={name} type="button" onClick={() => remove(name)}>
          {name}
        </button>
      ))}
    </Part>
  );
}

test("when a row is removed by keyboard, a row beside it gets the focus", async () => {
  await render(<Names />);
  await userEvent.keyboard("{Tab}{Tab}{Enter}");
  await expect.element(page.getByRole("button", { name: "Iberia" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("button", { name: "Benelux" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("region")).toHaveFocus();
});

function Import() {
  const [isBusy, setBusy] = useState(false);
  return (
    <>
      <Part>
        <button type="button" disabled={isBusy} onClick={() => setBusy(true)}>
          Import
        </button>
        <button type="button">Cancel</button>
      </Part>
      <button type="button" onClick={() => setBusy(false)}>
        Answer
      </button>
    </>
  );
}

test("a disabled button gets the focus back when it is enabled, unless the user has moved on", async () => {
  await render(<Import />);
  const answer = page.getByRole("button", { name: "Answer" });
  const start = page.getByRole("button", { name: "Import" });
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.element(page.getByRole("region")).toHaveFocus();
  (answer.element() as HTMLElement).click();
  await expect.element(start).toHaveFocus();

  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("region")).toHaveFocus();
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("button", { name: "Cancel" })).toHaveFocus();
  (answer.element() as HTMLElement).click();
  await expect.element(start).toBeEnabled();
  await expect.element(page.getByRole("button", { name: "Cancel" })).toHaveFocus();
});
