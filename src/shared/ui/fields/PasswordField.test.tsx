import { useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../text/texts.ts";
import { TextsProvider } from "../TextsContext.tsx";
import { PasswordField } from "./PasswordField.tsx";

function Sample() {
  const [password, setPassword] = useState("");
  return (
    <>
      <PasswordField label="Password" value={password} onChange={setPassword} />
      <button type="button" onClick={() => setPassword("")}>
        {`Forget ${password.length}`}
      </button>
    </>
  );
}

test("the user can show the typed password, but style sheets can't read it", async () => {
  await render(
    <TextsProvider texts={await loadTexts("english")}>
      <Sample />
    </TextsProvider>,
  );
  const field = page.getByLabelText("Password", { exact: true });
  await field.fill("secret");
  const forget = page.getByRole("button", { name: "Forget 6" });
  await expect.element(forget).toBeVisible();
  await page.getByRole("button", { name: "Show Password" }).click();
  await expect.element(field).toHaveAttribute("type", "text");
  await expect.element(field).toHaveFocus();
  expect(document.querySelector('input[value]:not([value=""])')).toBeNull();

  await forget.click();
  await expect.element(field).toHaveValue("");
  await field.fill("next");
  await expect.element(field).toHaveAttribute("type", "password");
});

test("a password that a password manager has written by script counts", async () => {
  await render(
    <TextsProvider texts={await loadTexts("english")}>
      <Sample />
    </TextsProvider>,
  );
  const field = await page.getByLabelText("Password", { exact: true }).findElement();
  Object.assign(field, { value: "suggested" });
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  await expect.element(page.getByRole("button", { name: "Forget 9" })).toBeVisible();
});
