import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { openClient, startClient } from "../../../tests/startClient.ts";
import { ClientView } from "./ClientView.tsx";

afterEach(() => {
  vi.useRealTimers();
});

test("on a rooted device that the data set refuses, the client shows a message and no buttons", async () => {
  const { device, server } = await startClient();
  device.rootDetector = { isRooted: async () => true };
  server.changeDataSet(0, { styleSettings: { preventRootedDevices: true } });
  device.page.replace(null, "#offline");
  const { client } = await openClient({ device, server });
  await render(<ClientView client={client} />);
  await expect.element(page.getByText(client.entrance.texts.ROOT_ACCESS_FORBIDDEN)).toBeVisible();
  expect(page.getByRole("button").elements()).toEqual([]);
});

test("the message that the client hasn't loaded doesn't appear while a question is open", async () => {
  const { client } = await openClient();
  const { messages, texts, mainPage } = client.entrance;
  mainPage.show("starting");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  void messages.ask("", texts.APPLY_GLOBAL_FILTERS_MESSAGE, messages.noAndYesButtons);
  await render(<ClientView client={client} />);
  const apology = page.getByText(texts.APP_NOT_LOADED);
  const pass = async () => {
    await vi.advanceTimersByTimeAsync(20_000);
    for (let count = 0; count < 2; count += 1) await new Promise(requestAnimationFrame);
  };
  await pass();
  expect(apology.elements()).toEqual([]);
  messages.closeBox();
  await pass();
  await pass();
  expect(apology.elements()).toHaveLength(1);
});
