import { useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DialogFrame } from "./DialogFrame.tsx";

const texts = await loadEmbeddedTexts("english");

function Names() {
  const [names, setNames] = useState(["Benelux", "France", "Iberia"]);
  const remove = (name: string) => setNames(names.filter((other) => other !== name));
  return (
    <DialogFrame className="names" part="names" title="Names" onClose={() => setNames([])}>
      {names.map((name) => (
        <button key={name} type="button" onClick={() => remove(name)}>
          {name}
        </button>
      ))}
    </DialogFrame>
  );
}

test("who removes a row by keyboard goes on from its neighbour, and Escape still closes", async () => {
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <Names />
    </EmbeddedTextsProvider>,
  );
  await userEvent.keyboard("{Tab}{Enter}");
  await expect.element(page.getByRole("button", { name: "Iberia" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("button", { name: "Benelux" })).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("button")).not.toBeInTheDocument();
});
