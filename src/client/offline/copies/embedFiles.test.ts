import { expect, test, vi } from "vitest";
import { startClient } from "../../../../tests/startClient.ts";
import { toObject } from "../../../shared/core/json.ts";
import type { App } from "../../app/App.ts";
import type { DashboardResponse } from "../../dashboard/DashboardResponse.ts";
import { backgroundImageCssOf } from "../../layouts/grid/backgroundStyles.ts";
import { embedFiles, fetchFiles } from "./embedFiles.ts";

async function keep(app: App, dashboard: DashboardResponse) {
  const copy = embedFiles({ ...dashboard, ...(await fetchFiles(app, dashboard)) });
  const { customViewScripts, dashboardInfo, preferences, widgets = [] } = copy;
  return { customViewScripts, dashboardInfo, preferences, widgets };
}

test("embeds the images and scripts of widgets, wherever their addresses are", async () => {
  const { app } = await startClient();
  const server = app.connection.baseUrl;
  const content = [
    `<img src="UploadedImages/window.svg">`,
    `<img src='${server}/UploadedImages/leave.svg'>`,
    `<i style="background:url(UploadedImages/missing.svg)">`,
  ].join("");
  const { widgets, customViewScripts } = await keep(app, {
    widgets: [
      { id: 1, type: "image", properties: { content: "window.svg" } },
      { id: 2, type: "button", properties: { iconFile: "leave.svg" } },
      { id: 3, type: "content", properties: { content, other: 1 } },
      { id: 4, type: "comparative", properties: {}, customVisualizationHTML: content },
    ],
  });
  const storedProperties = widgets.map(({ properties }) => toObject(properties));
  const embeddedImage = expect.stringMatching(/^data:image\/svg\+xml[^"]*;base64,/);
  expect(storedProperties.slice(0, 2)).toEqual([
    { content: embeddedImage },
    { iconFile: embeddedImage },
  ]);
  const markup = storedProperties[2]?.content;
  expect(markup).toMatch(
    /^<img src="data:image[^"]+"><img src='data:image[^']+'><i style="background:url\(UploadedImages\/missing.svg\)">$/,
  );
  expect(widgets[3]?.customVisualizationHTML).toBe(markup);
  expect(customViewScripts).toHaveLength(1);
});

test("embeds the images in the description of the dashboard", async () => {
  const { app } = await startClient();
  const description = '<p>Like <img src="UploadedImages/window.svg">this</p>';
  const info = { description, comments: [] };
  const { dashboardInfo } = await keep(app, { dashboardInfo: info });
  expect(dashboardInfo).toEqual({
    description: expect.stringMatching(/^<p>Like <img src="data:image[^"]+">this<\/p>$/),
    comments: [],
  });
});

test("embedding images stays fast if a text contains a large pasted image", async () => {
  const { app } = await startClient();
  // Long enough to notice slow code. With a longer image, slow code would run for hours.
  const content = `<img src="data:image/png;base64,${"/9j/4AAQ".repeat(25_000)}">`;
  const begun = process.cpuUsage();
  const { widgets } = await keep(app, {
    widgets: [{ id: 1, type: "content", properties: { content } }],
  });
  expect(process.cpuUsage(begun).user).toBeLessThan(5_000_000);
  expect(widgets).toEqual([{ id: 1, type: "content", properties: { content } }]);
});

test("embeds the background images of the dashboard and its tabs, but keeps colours unchanged", async () => {
  const { app } = await startClient();
  const tabs = ["snow.svg", "None", "missing.svg"].map((backgroundImage) => ({
    tabName: backgroundImage,
    properties: { backgroundImage },
  }));
  const { preferences, widgets } = await keep(app, {
    preferences: { dashboardBackgroundImage: "UploadedImages/paper.svg" },
    widgets: [{ id: 1, type: "tabWidget", tabs }],
  });
  const embeddedImage = expect.stringMatching(/^data:image\/svg/);
  expect(preferences).toEqual({ dashboardBackgroundImage: embeddedImage });
  const storedTabs = toObject(widgets[0]).tabs as typeof tabs;
  expect(storedTabs.map(({ properties }) => properties.backgroundImage)).toEqual([
    embeddedImage,
    "None",
    "missing.svg",
  ]);
  expect(backgroundImageCssOf(preferences?.dashboardBackgroundImage, "")).toMatch(/^url\("data:/);
});

test.each([
  "../MobileConfig.json",
  "%2e%2e/MobileConfig.json",
  "a%23%2F..%2F..%2FMobileConfig.json",
])("doesn't load files outside the folder of uploaded images, such as %s", async (name) => {
  const { app } = await startClient();
  const fetchFile = vi.spyOn(app.connection.http, "fetchAsDataUrl");
  const content = `<img src="UploadedImages/${name}">`;
  const dashboard = {
    preferences: { dashboardBackgroundImage: name },
    widgets: [{ id: 1, type: "html", properties: { content } }],
  };
  expect(await keep(app, dashboard)).toMatchObject(dashboard);
  expect(fetchFile).not.toHaveBeenCalled();
});

test("loads all of many images although browsers limit the number of parallel requests", async () => {
  const { app } = await startClient();
  let comingCount = 0;
  vi.spyOn(app.connection.http, "fetchAsDataUrl").mockImplementation(async () => {
    comingCount += 1;
    const hasLine = comingCount <= 6;
    await new Promise((resolve) => setTimeout(resolve));
    comingCount -= 1;
    return hasLine ? "data:image/png;base64," : undefined;
  });
  const names = Array.from({ length: 20 }, (_, index) => `${index}.png`);
  const widgets = names.map((iconFile, id) => ({ id, properties: { iconFile } }));
  const { files } = await fetchFiles(app, { widgets });
  expect(Object.keys(files).sort()).toEqual(names.sort());
});

test("keeps the older version of an image that can't be loaded again", async () => {
  const { app, server } = await startClient();
  const dashboard = { widgets: [{ id: 1, type: "button", properties: { iconFile: "leave.svg" } }] };
  const { files } = await fetchFiles(app, dashboard);
  server.disconnect();
  expect((await fetchFiles(app, dashboard)).files).toEqual({});
  expect((await fetchFiles(app, dashboard, files)).files).toEqual(files);
  expect(Object.keys(files)).toEqual(["leave.svg"]);
});
