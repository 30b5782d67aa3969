import { expect, test } from "vitest";
import { SampleServer } from "../SampleServer.ts";

const ask = (query: string) =>
  new SampleServer().answer(new Request(`https://server.test/server/maps/wms?${query}`));

const AREA = "request=GetMap&layers=regions,roads,stores&width=256&height=256";

test("both versions of the map service draw the same area, although they expect its coordinates in different orders", async () => {
  const older = await ask(`${AREA}&version=1.1.1&bbox=1,49,6,54`);
  const newer = await ask(`${AREA}&version=1.3.0&bbox=49,1,54,6`);
  const drawn = await older.text();
  expect(drawn).toContain("Antwerp");
  expect(drawn).toBe(await newer.text());
});

test.each([
  ["request=GetCapabilities"],
  [`${AREA}&bbox=1,49,x,54`],
  [`${AREA}&bbox=6,49,1,54`],
  ["request=GetMap&bbox=1,49,6,54&width=99999&height=1"],
])('refuses the map request "%s"', async (query) => {
  expect((await ask(query)).status).toBe(400);
});
