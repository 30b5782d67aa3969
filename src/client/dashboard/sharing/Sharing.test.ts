import { expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { startClient } from "../../../../tests/startClient.ts";
import { Features } from "../../connection/Features.ts";
import type { SharedContent } from "../../device/Device.ts";
import { readLayoutPlan } from "../../layouts/slots/layoutTypes.ts";
import { listToolbarItems } from "../toolbar/listToolbarItems.ts";
import { Sharing } from "./Sharing.ts";
import { makeShareLinks } from "./shareLinks.ts";

const OVERVIEW = "5a3e0000-0000-4000-a000-000000000000";
const RETURNS = "5a3e0000-0000-4000-a000-000000000001";

type Client = Awaited<ReturnType<typeof startClient>>;

async function openSharing({ app }: Client, id = OVERVIEW) {
  await app.dashboards.showDashboard(id, { addsHistoryEntry: true });
  const dashboard = app.dashboards.current;
  if (!dashboard) throw new Error("The dashboard did not open.");
  const sharing = new Sharing(app, dashboard);
  dashboard.interaction.show(sharing);
  return { dashboard, sharing };
}

/** Replaces the device's functions for sharing and copying. With `accepts: false`, both fail. */
function equip({ device }: Client, accepts = true) {
  const shared: SharedContent[] = [];
  const copied: string[] = [];
  device.share = async (data) => accepts && shared.push(data) > 0;
  device.copyText = async (text) => {
    if (accepts) copied.push((await text) ?? "");
    return accepts;
  };
  return { copied, shared };
}

test.each([
  ["http://shop.test/bi", false, "http://shop.test/bi/viewer.aspx?shareddashboard=a%26b"],
  ["HTTPS://shop.test", true, "https://shop.test/viewer?shareddashboard=a%26b&secure"],
])("creates the links to a dashboard at %s", (baseUrl, isNew, web) => {
  const features = new Features();
  features.flags = { "supports-non-aspx-extension": isNew };
  const links = makeShareLinks(baseUrl, "a&b", features);
  expect(links).toEqual({ web, mobile: web.replace(/^https?/, "orvane") });
});

test("a copied link opens the dashboard with the user's steps in another client", async () => {
  const client = await startClient();
  const { copied } = equip(client);
  const { dashboard, sharing } = await openSharing(client);
  const [widget] = dashboard.widgets;
  if (!widget) throw new Error("The dashboard is empty.");
  await dashboard.update(widget, { downLevel: { keyId: 1, dimensionId: 1, hostCode: "R-2" } });
  await sharing.copyLink(null);
  await expect.poll(() => sharing.panel.isOpen).toBe(false);
  expect(copied).toEqual([expect.stringMatching(/^https:.*viewer\?shareddashboard=.*&secure$/)]);

  const other = await startClient({ server: client.server });
  await other.client.links.openUrl(copied[0] ?? "", { allowsWebSchemes: true });
  await expect.poll(() => other.app.dashboards.current).toBeDefined();
  const opened = other.app.dashboards.current;
  const first = opened?.widgets[0];
  const isAsSent = () => expect(first?.viewerPath).toEqual(widget.viewerPath);
  isAsSent();
  expect(opened?.title).toBe("Sales Overview");
  await opened?.update(first);
  isAsSent();
});

test("each dashboard gets its own link", async () => {
  const client = await startClient();
  const first = await openSharing(client);
  await first.sharing.shareDashboard();
  const second = await openSharing(client, RETURNS);
  expect(second.sharing.visibleLinks).toBeUndefined();
  await second.sharing.shareDashboard();
  expect(second.sharing.visibleLinks?.web).toBeDefined();
  expect(second.sharing.visibleLinks?.web).not.toBe(first.sharing.visibleLinks?.web);
});

test.each([
  [false, /^Mobile Link\norvane:\S+\n\nWeb Link\nhttps:\S+$/],
  [true, /^https:\S+$/],
])(
  "the share sheet of the device gets the links as plain text (with a landing page: %s)",
  async (mobileAppLandingPage, text) => {
    const client = await startClient();
    const { shared } = equip(client);
    client.app.features.flags = { ...client.app.features.flags, mobileAppLandingPage };
    const { sharing } = await openSharing(client);
    await sharing.shareDashboard();
    expect(shared).toEqual([
      {
        subject: "Review this dashboard (Sales Overview)",
        text: expect.stringMatching(text),
        file: undefined,
      },
    ]);
    expect(sharing.panel.isOpen).toBe(false);
  },
);

test("if the device can't share or copy, the dialog shows the links without another request", async () => {
  const client = await startClient();
  equip(client, false);
  const { sharing } = await openSharing(client);
  await sharing.copyLink(null);
  expect(sharing).toMatchObject({
    visibleLinks: { web: expect.any(String) },
    panel: { isOpen: true },
  });
  await sharing.shareDashboard();
  expect(client.server.requestsFor("dashboard/share")).toHaveLength(1);
});

test("if the server can't create links, only the name of the dashboard is shared", async () => {
  const client = await startClient();
  const { copied, shared } = equip(client);
  client.app.features.flags = { ...client.app.features.flags, canShareDashboardAsFile: false };
  const { sharing } = await openSharing(client);
  await sharing.copyLink(null);
  await sharing.shareDashboard();
  const name = { subject: "Review this dashboard (Sales Overview)", text: "" };
  expect(shared).toMatchObject([name, name]);
  expect([copied, client.server.requestsFor("dashboard/share")]).toEqual([[], []]);
});

test.each([
  [DATA_SET.standard, false, true],
  [DATA_SET.older, true, true],
  // Without links and without a way to share, the button would do nothing.
  [DATA_SET.older, false, false],
])(
  "with data set %i, on a device that can share (%s), the toolbar has a share button (%s)",
  async (...given) => {
    const [dataSet, canShare, isOffered] = given;
    const client = await startClient({ dataSet });
    if (canShare) equip(client);
    const { dashboard } = await openSharing(client);
    const ids = listToolbarItems(client.app, dashboard).map(({ itemId }) => itemId);
    expect(ids.includes("shareButton")).toBe(isOffered);
  },
);

test.each([
  { status: 500, body: { errorMessage: "Out of room." } },
  { status: 200, body: { errorMessage: "Out of room." } },
])("if the answer with the status $status contains no key, nothing is shared", async (failure) => {
  const client = await startClient();
  const { shared } = equip(client);
  const { sharing } = await openSharing(client);
  client.server.fail("dashboard/share", failure);
  await sharing.shareDashboard();
  expect(client.app.messages.box?.message).toBe("Out of room.");
  expect(shared).toEqual([]);
  expect(sharing.panel.isOpen).toBe(true);
});

test("a screenshot is taken when the dialog has disappeared, and is shared with the link", async () => {
  const client = await startClient();
  const { shared } = equip(client);
  const { sharing } = await openSharing(client);
  const image = new File(["…"], "Sales Overview.jpg");
  const take = vi.fn(async () => image);
  const save = vi.fn(() => Promise.reject(new Error("No room")));
  client.device.screenshots = { save, take };
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  try {
    const sharings = sharing.shareDashboard();
    await vi.advanceTimersByTimeAsync(900);
    expect([sharing.panel.isOpen, take.mock.calls.length]).toEqual([false, 0]);
    await vi.advanceTimersByTimeAsync(200);
    vi.useRealTimers();
    await sharings;
  } finally {
    vi.useRealTimers();
  }
  expect(shared).toMatchObject([{ file: image }]);

  await sharing.saveScreenshot();
  expect(client.app.messages.box?.message).toBe("Could not save screenshot.");
});

test.each([
  ["in slots", OVERVIEW, { layoutType: "l3x2b" }, 11],
  ["in a free grid", "&dashboard=Peak Season", { layoutType: "dl" }, 14],
])(
  "a shared dashboard contains the positions of its widgets %s",
  async (_, id, expected, count) => {
    const client = await startClient({ dataSet: DATA_SET.strict });
    equip(client);
    const { sharing } = await openSharing(client, id);
    await sharing.copyLink(null);
    const [request] = client.server.requestsFor("dashboard/share");
    const layout = JSON.parse(request?.fields.layout ?? "");
    expect(layout).toMatchObject(expected);
    expect(readLayoutPlan(layout).slots.flat()).toHaveLength(count);
    expect(client.server.refusals).toEqual([]);
  },
);
