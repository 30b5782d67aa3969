import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { LocationPanelView } from "./LocationPanelView.tsx";
import "../../../shared/ui/design.css";

const ANTWERP = { latitude: 51.22, longitude: 4.4 };
const PORTO = { latitude: 41.15, longitude: -8.61 };

test("locations show their sales, dates and distance, and the user can search around a new position", async () => {
  await page.viewport(1024, 768);
  const { app, device, server } = await startClient();
  device.locate = async () => ANTWERP;
  device.openInMapsApp = vi.fn();
  app.user.enableLocationService = true;
  app.locations.openPanelForAllDashboards();
  app.home.help.closeTopic();
  const { panel } = app.locations;
  if (!panel) throw new Error("The panel did not open.");
  await render(
    <TextsProvider texts={app.texts}>
      <LocationPanelView locationPanel={panel} />
    </TextsProvider>,
  );
  await hand.tap(page.getByRole("button", { name: /^Antwerp: / }));
  await expect.element(page.getByText("1 Jan 2026 - 20 Dec 2026")).toBeVisible();
  await hand.press("Escape");
  await hand.tap(page.getByRole("button", { name: /^Map: Antwerp/ }));
  expect(device.openInMapsApp).toHaveBeenCalledExactlyOnceWith(ANTWERP, "Antwerp");

  device.locate = async () => PORTO;
  await hand.tap(page.getByTitle("Location", { exact: true }));
  const searches = () => server.requestsFor("location/getLocations");
  await expect.poll(() => searches().length).toBe(2);
  const { boundingBox, ...sought } = JSON.parse(searches()[1]?.fields.searchOptions ?? "");
  expect(sought).toMatchObject(PORTO);
  const [southWest, northEast] = boundingBox;
  expect((southWest.degLat + northEast.degLat) / 2).toBeCloseTo(PORTO.latitude, 0);
  await expect.element(page.getByRole("button", { name: /^Map: Porto, 0/ })).toBeVisible();
});
