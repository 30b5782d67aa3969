import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { PasswordFields } from "./PasswordFields.tsx";

test("password managers get the user name only after the user has typed a password", async () => {
  const { app } = await startClient();
  const { container } = await render(
    <TextsProvider texts={app.texts}>
      <form>
        <PasswordFields passwordChange={app.home.settings.passwordChange} />
      </form>
    </TextsProvider>,
  );
  const findName = () =>
    container.querySelector<HTMLInputElement>("[autocomplete=username]")?.value;
  // If a form has no user name, some password managers fill in any password.
  expect(["", "demo", undefined]).not.toContain(findName());
  await hand.fill(page.getByRole("textbox", { name: "New Password" }), "summer-7!");
  expect(findName()).toBe("demo");
});
