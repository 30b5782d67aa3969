import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { openClient, SERVER_URL } from "../../../tests/startClient.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { LoginView } from "./LoginView.tsx";
import "../../shared/ui/design.css";

type Client = Awaited<ReturnType<typeof openClient>>["client"];

async function show({ entrance, login }: Client): Promise<void> {
  await page.viewport(667, 375);
  await render(
    <TextsProvider texts={entrance.texts}>
      <div style={{ blockSize: 375 }}>
        <LoginView login={login} entrance={entrance} />
      </div>
    </TextsProvider>,
  );
}

test("on a phone in landscape, the message about an unreachable server moves no field", async () => {
  const { client, server } = await openClient();
  const { login } = client;
  login.showServerSettings();
  await show(client);
  const measure = () =>
    [...document.querySelectorAll(".login-url-page :is(input, select, button)")].map((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return [left, top, width, height].map(Math.round);
    });
  await expect.element(page.getByRole("textbox", { name: "URL" })).toBeVisible();
  const before = measure();
  server.disconnect();
  login.address = SERVER_URL;
  await login.connectToEnteredAddress();
  await expect.element(page.getByRole("alert")).toBeVisible();
  expect(measure()).toEqual(before);
});

test("the client connects when the user leaves the address field, but not when they switch to another app", async () => {
  const { client } = await openClient();
  const { login } = client;
  const { server } = client.entrance;
  await server.connect(SERVER_URL);
  login.showServerSettings();
  await show(client);
  const field = page.getByRole("textbox", { name: "URL" });
  await hand.fill(field, "brindle");
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  const leave = async () =>
    (await field.findElement()).dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  await leave();
  expect([login.address, server.address]).toEqual(["brindle", SERVER_URL]);
  hasFocus.mockRestore();
  await leave();
  expect(server.address).toBe("brindle");
});

test("a name and password that were filled in without events are used for the sign-in", async () => {
  const { client } = await openClient();
  const { entrance, login } = client;
  await show(client);
  await entrance.server.connect(SERVER_URL);
  login.showLoginPage();
  for (const label of ["Username", "Password"]) {
    const field = await page.getByRole("textbox", { name: label }).findElement();
    Object.assign(field, { value: "demo" });
  }
  await hand.tap(page.getByRole("button", { name: "Login" }));
  await expect.poll(() => entrance.session.isLoggedIn).toBe(true);
});
