import { expect, test } from "vitest";
import { openSample, settle, startDashboards, widgetOf } from "./dashboardFixture.ts";

test.each([false, true])(
  "after a restart of the server, a dashboard is shared with its steps (explored: %s)",
  async (isExplored) => {
    const { app, dashboard: source, server } = await openSample("Sales Overview");
    await source.update(widgetOf(source, 1), {
      downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" },
    });
    if (isExplored) {
      await app.dashboards.explore(widgetOf(source, 1));
      await expect.poll(() => app.dashboards.current).not.toBe(source);
    }
    const before = app.dashboards.current;
    const { response } = app.session;
    const { viewerPath } = widgetOf(source, 1);
    server.restart();
    await app.entrance.guard.check();
    await expect.poll(() => app.session.response).not.toBe(response);
    // It comes back as it was left.
    if (isExplored) await expect.poll(() => app.dashboards.current).not.toBe(before);

    const { current } = app.dashboards;
    const answer = await current?.keep<{ readonly message: string }>({ action: "share" });
    if (!answer?.ok) throw new Error(answer?.message);
    app.routes.go(`dashboards/${answer.data?.message}`);
    await expect.poll(() => app.dashboards.current).not.toBe(current);
    expect(app.dashboards.current?.widgets[0]?.viewerPath).toEqual(viewerPath);
  },
);

test("where a server refuses all, a line that breaks then opens nothing anew", async () => {
  const { app, open, server, updates } = await startDashboards();
  const sales = await open();
  server.fail("dashboard/update", { times: 2, body: { errorMessage: "Unknown sid" } });
  server.fail("dashboard/update", { status: 0 });
  for (const hostCode of ["S-1", "S-2"]) {
    await sales.update(widgetOf(sales, 4), { downLevel: { hostCode } });
  }
  await expect.poll(() => updates()).toHaveLength(3);
  await settle();
  expect(updates()).toHaveLength(3);
  expect(app.dashboards.current).toBe(sales);
});
