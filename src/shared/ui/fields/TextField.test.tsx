import { useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { TextField } from "./TextField.tsx";

function Sample() {
  const [password, setPassword] = useState("");
  return (
    <>
      <TextField label="Password" type="password" value={password} onChange={setPassword} />
      <button type="button" onClick={() => setPassword("")}>
        {`Forget ${password.length}`}
      </button>
    </>
  );
}

test("no style sheet can read a password that is typed", async () => {
  await render(<Sample />);
  const field = page.getByLabelText("Password");
  await field.fill("secret");
  await expect.element(page.getByRole("button")).toHaveTextContent("Forget 6");
  expect(document.querySelector('input[value]:not([value=""])')).toBeNull();
  await page.getByRole("button").click();
  await expect.element(field).toHaveValue("");
});
