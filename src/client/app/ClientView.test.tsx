import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { openClient, startClient } from "../../../tests/startClient.ts";
import { ClientView } from "./ClientView.tsx";

test("a rooted device that its data set refuses shows nothing else, not even what it keeps", async () => {
  const { device, server } = await startClient();
  device.rootDetector = { isRooted: async () => true };
  server.changeDataSet(0, { styleSettings: { preventRootedDevices: true } });
  device.page.replace(null, "#offline");
  const { client } = await openClient({ device, server });
  await render(<ClientView client={client} />);
  await expect.element(page.getByText(client.entrance.texts.ROOT_ACCESS_FORBIDDEN)).toBeVisible();
  expect(page.getByRole("button").elements()).toEqual([]);
});
