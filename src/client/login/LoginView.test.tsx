import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { openClient, SERVER } from "../../../tests/startClient.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { LoginView } from "./LoginView.tsx";
import "../../shared/ui/design.css";

test("on a phone held sideways, a server that isn't found moves no field", async () => {
  await page.viewport(667, 375);
  const { client, server } = await openClient();
  const { entrance, login } = client;
  login.showSettingsDialog();
  await render(
    <TextsProvider texts={entrance.texts}>
      <div style={{ blockSize: 375 }}>
        <LoginView login={login} entrance={entrance} />
      </div>
    </TextsProvider>,
  );
  const measure = () =>
    [...document.querySelectorAll(".login-url-page :is(input, select, button)")].map((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return [left, top, width, height].map(Math.round);
    });
  await expect.element(page.getByRole("textbox", { name: "URL" })).toBeVisible();
  const before = measure();
  server.goDark();
  login.address = SERVER;
  await login.serverUrlEntered();
  await expect.element(page.getByRole("alert")).toBeVisible();
  expect(measure()).toEqual(before);
});
