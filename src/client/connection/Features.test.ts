import { expect, test } from "vitest";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { startClient } from "../../../tests/startClient.ts";
import { Features } from "./Features.ts";

test.each([
  ["6.20.00", { canShareDashboardAsFile: true, supportsLocationBoundingBox: false }],
  ["6.19.99", { canShareDashboardAsFile: false, supportsLocationBoundingBox: false }],
  ["6.20", { canShareDashboardAsFile: false, supportsLocationBoundingBox: false }],
  ["7.00.00", { canShareDashboardAsFile: true, supportsLocationBoundingBox: true }],
  ["7.x", { canShareDashboardAsFile: false, supportsLocationBoundingBox: false }],
  [undefined, { canShareDashboardAsFile: false, supportsLocationBoundingBox: false }],
])("server version %s has the features %j", (version, expected) => {
  const features = new Features();
  features.setFlags({}, version);
  expect(features.flags).toMatchObject(expected);
});

test("features must be true, rights must not be denied, and the settings of the data set have priority", () => {
  const features = new Features();
  features.overrides = { canShareDashboardAsFile: false };
  features.setFlags({ told: "true", denied: false, on: true }, "8.1.1");
  const flags = ["told", "on", "missing", "canShareDashboardAsFile"];
  expect(flags.map(features.hasFeature)).toEqual([false, true, false, false]);
  expect(["denied", "missing", "on"].map(features.hasRight)).toEqual([false, true, true]);
});

test.each([
  ["8.1.0", false],
  ["8.1.1", true],
  ["8.2", true],
  ["9", true],
  ["8.0.9", false],
])("server version %s is newer than 8.1.0: %s", (version, isAbove) => {
  const features = new Features();
  features.setFlags({}, version);
  expect(features.isServerNewerThan(8, 1, 0)).toBe(isAbove);
});

test("a flag with the value null counts as missing", async () => {
  const server = new SampleServer();
  server.setFeatures({ supportsLocationBoundingBox: null, exploreMode: true });
  server.changeDataSet(0, { styleSettings: { features: { exploreMode: null } } });
  const { app } = await startClient({ server });
  const flags = ["supportsLocationBoundingBox", "exploreMode"];
  expect(flags.map(app.features.hasFeature)).toEqual([true, true]);
});
