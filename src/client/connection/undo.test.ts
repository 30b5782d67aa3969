import { expect, test } from "vitest";
import { startClient } from "../../../tests/startClient.ts";
import { openSample, waitForAnswers } from "../dashboard/dashboardFixture.ts";
import { FilterPanel } from "../filters/FilterPanel.ts";

type Started = Awaited<ReturnType<typeof openSample>>;

function openRegion({ interaction }: Started["dashboard"]) {
  interaction.openFilterPanel();
  const filters = interaction.findOpenCard(FilterPanel);
  const choice = filters?.editors.find(({ title }) => title === "Region");
  if (!filters?.locks || !choice) throw new Error("There is nothing to lock.");
  return { choice, locks: filters.locks, panel: filters.panel };
}

interface Slip {
  /** The name of the request that the action sends. */
  readonly operation: string;
  begin?(started: Started): unknown;
  act(started: Started): unknown;
}

const SLIPS: Readonly<Record<string, Slip>> = {
  "a changed currency": {
    operation: "user/updateCurrencySetting",
    act: ({ app }) => app.home.settings.setCurrency("gbp"),
  },
  "a new favorite": {
    operation: "dashboard/favorite",
    act: ({ app, dashboard }) =>
      app.catalogue.userDashboards.toggleFavorite(dashboard.description.id ?? ""),
  },
  "a locked filter": {
    operation: "filter",
    act({ dashboard }) {
      const { choice, locks } = openRegion(dashboard);
      return locks.toggleLock(choice.filter);
    },
  },
  "a changed member in a locked filter": {
    operation: "dashboard/update",
    async begin({ dashboard }) {
      const { choice, locks, panel } = openRegion(dashboard);
      choice.picker.openOrToggleMember({ hostCode: "R-2", name: "Benelux" });
      await locks.toggleLock(choice.filter);
      await panel.applyAndClose();
    },
    act({ dashboard }) {
      const { choice, panel } = openRegion(dashboard);
      choice.picker.openOrToggleMember({ hostCode: "R-1", name: "Ireland" });
      return panel.applyAndClose();
    },
  },
};

/** Returns what the server has stored, as another client of the user gets it. */
async function readKept({ server }: Started) {
  const { app } = await startClient({ server });
  await app.filters.global.load();
  await expect.poll(() => app.catalogue.userDashboards.status).toBe("ready");
  const { catalogue, filters, home } = app;
  return {
    currency: home.settings.currencyId,
    favorites: catalogue.userDashboards.favorites.map(({ name }) => name),
    locked: filters.global.lockedSet,
  };
}

test.each(
  Object.entries(SLIPS).flatMap(([name, slip]) => [
    [name, "is given up", slip] as const,
    [name, "gets no answer", slip] as const,
  ]),
)("the server reverts %s if the request %s", async (_, end, slip) => {
  const started = await openSample("Sales Overview");
  const { app, server } = started;
  await slip.begin?.(started);
  await waitForAnswers();
  const before = await readKept(started);
  if (end === "is given up") server.delay(slip.operation, 60_000, 1);
  else server.fail(slip.operation, { status: 504, isDone: true });
  const done = slip.act(started);
  await waitForAnswers();
  app.mask.cancel?.();
  await done;
  // Meanwhile, the user continues on another page.
  app.routes.go("home");
  await waitForAnswers();
  expect(await readKept(started)).toEqual(before);
});

test("a new choice waits until the cancelled one is reverted, so that the server stores the new one", async () => {
  const { app, server } = await startClient();
  const { settings } = app.home;
  server.delay("user/updateCurrencySetting", 60_000, 1);
  const slip = settings.setCurrency("gbp");
  await waitForAnswers();
  server.delay("user/updateCurrencySetting", 50, 1);
  app.mask.cancel?.();
  await slip;
  await settings.setCurrency("usd");
  const currencyRequests = server.requestsFor("user/updateCurrencySetting");
  expect(currencyRequests.map(({ fields }) => fields.selectedCurrencyTableId)).toEqual([
    "gbp",
    "eur",
    "usd",
  ]);
});
