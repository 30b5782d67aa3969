import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import type { MapLocation } from "../MapLocation.ts";
import { LocationText } from "./LocationText.tsx";

test("the server's text about a location can't run scripts, and keeps its links and images", async () => {
  const formattedResponse = `<b>Ghent</b><script>globalThis.hacked = 1</script>
    <img src="missing.png" onerror="globalThis.hacked = 2"><img src="javascript:alert(1)">
    <a href="javascript:alert(1)">bad</a> <a href="https://shop.test/">good</a>`;
  const place = { hostCode: "S-1", formattedResponse };
  const { container } = await render(<LocationText place={place} baseUrl="https://server.test" />);
  const image = container.querySelector("img");
  expect(image?.src).toBe("https://server.test/missing.png");
  // The image is hidden as soon as the browser knows that it is missing.
  await expect.poll(() => image?.checkVisibility()).toBe(false);
  expect(Reflect.get(globalThis, "hacked")).toBeUndefined();
  expect(container.querySelectorAll("img")).toHaveLength(1);
  expect([...container.querySelectorAll("a")].map(({ href }) => href)).toEqual([
    "https://shop.test/",
  ]);
});

test("a row that is reused for another location doesn't show the previous fields", async () => {
  const sales = [1, 2].map((value) => ({ name: "Sales", value }));
  const draw = (hostCode: string, fields: MapLocation["fields"] = []) => (
    <LocationText place={{ hostCode, fields }} baseUrl="/" />
  );
  const { container, rerender } = await render(draw("S-1", sales));
  await rerender(draw("S-2", [{ name: "Stock", value: 3 }]));
  expect(container.textContent).toBe("Stock: 3");
});
