import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../shared/text/texts.ts";
import { MapBox } from "./MapBox.tsx";
import { type MapLayerConfig, readMapLayers } from "./MapLayerConfig.ts";
import { ServerMap } from "./ServerMap.ts";
import "../../shared/ui/design.css";

const texts = await loadTexts("english");
const wmsUrl = "/server/maps/wms";

async function draw(layers: unknown) {
  let shown: ServerMap | undefined;
  const drawMap = (element: HTMLElement) => {
    shown = new ServerMap(element, texts, { center: [0, 0], zoom: 1 });
    shown.showLayers(readMapLayers(layers) as readonly MapLayerConfig[]);
    return shown;
  };
  const { container } = await render(
    <div style={{ blockSize: 400 }}>
      <MapBox label="Stores" draw={drawMap} />
    </div>,
  );
  if (!shown) throw new Error("No map was drawn.");
  return { container, engine: shown.engine };
}

test("a map loads its layers from the server, and shows the whole area that they cover", async () => {
  const { container, engine } = await draw([
    { layerType: "polygon", geoInfo: { bbox: [80, -170, -80, 170] } },
    {
      layerType: "polygon",
      geoInfo: {
        wmsUrl,
        bbox: [10, 20, 30, 40],
        parameterInfo: { layers: "regions", viewParameters: { dataTable: "sales" } },
      },
    },
    { layerType: "marker", geoInfo: { wmsUrl, bbox: [-5, 25, 15, 50] } },
  ]);
  const bounds = engine.getBounds();
  expect(bounds.contains([-5, 20]) && bounds.contains([30, 50])).toBe(true);
  expect(bounds.contains([60, 20])).toBe(false);

  const findTile = () => container.querySelector<HTMLImageElement>(".leaflet-tile-loaded");
  await expect.poll(findTile).toBeTruthy();
  const tile = findTile();
  expect(tile?.width).toBe(256);
  expect(tile?.src).toContain("layers=regions");
  expect(tile?.src).not.toContain("viewParameters");
  expect(container.querySelector(".leaflet-marker-pane .leaflet-tile")).not.toBeNull();
});

test("an image that could not be loaded is requested again", async () => {
  const lost: HTMLImageElement[] = [];
  const note = ({ target }: Event) => target instanceof HTMLImageElement && lost.push(target);
  document.addEventListener("error", note, true);
  onTestFinished(() => document.removeEventListener("error", note, true));
  const body = JSON.stringify({ match: "maps/wms", status: 500 });
  const headers = { "content-type": "application/json" };
  await fetch("/server/__test/fail", { method: "POST", headers, body });
  // A new address for each test, because the browser caches the images of other tests.
  const parameterInfo = { turn: Date.now() };
  await draw([{ geoInfo: { wmsUrl, parameterInfo, bbox: [10, 20, 30, 40] } }]);
  await expect.poll(() => lost.length).toBe(1);
  await expect.poll(() => lost[0]?.naturalWidth, { timeout: 5000 }).toBe(256);
});

test("layers without a known area don't move the map", async () => {
  const { engine } = await draw([{ geoInfo: { wmsUrl } }, "odd"]);
  expect(engine.getCenter()).toMatchObject({ lat: 0, lng: 0 });
  expect(engine.getZoom()).toBe(1);
});

test.each([
  ["beside the buttons", 24, true],
  ["below them if the map would have to zoom out otherwise", 32, false],
])("the western edge of the layers is %s", async (_, width, isBeside) => {
  const { container, engine } = await draw([{ geoInfo: { wmsUrl, bbox: [40, 0, 50, width] } }]);
  const zoom = container.querySelector(".leaflet-control-zoom")?.getBoundingClientRect();
  const west = engine.latLngToContainerPoint([45, 0]);
  const { left } = engine.getContainer().getBoundingClientRect();
  expect([west.x >= (zoom?.right ?? 0) - left, engine.getZoom()]).toEqual([isBeside, 3]);
});

test("a single location is shown with its surroundings", async () => {
  const { engine } = await draw([{ geoInfo: { wmsUrl, bbox: [51.2, 4.4, 51.2, 4.4] } }]);
  expect(engine.getCenter().lat).toBeCloseTo(51.2, 3);
  const { lat, lng } = engine.getCenter();
  const bounds = engine.getBounds();
  expect(
    [bounds.getNorth() - lat, bounds.getEast() - lng].every((degrees) => degrees > 0.005),
  ).toBe(true);
});

test("a layer with its own coordinate system or several images is drawn like any other", async () => {
  const parameterInfo = { layers: ["regions", "roads"], crs: "EPSG:4326", version: "1.3.0" };
  const { container } = await draw([
    { geoInfo: { wmsUrl, parameterInfo, bbox: [10, 20, 30, 40] } },
  ]);
  const findTile = () => container.querySelector<HTMLImageElement>(".leaflet-tile");
  await expect.poll(findTile).toBeTruthy();
  const { searchParams } = new URL(findTile()?.src ?? "");
  expect([searchParams.get("crs"), searchParams.get("layers")]).toEqual([
    "EPSG:4326",
    "regions,roads",
  ]);
});

test("a map that is resized shows the same area, unless the user has moved it", async () => {
  const { container, engine } = await draw([{ geoInfo: { wmsUrl, bbox: [40, 0, 50, 24] } }]);
  const box = container.firstElementChild as HTMLElement;
  const resize = async (width: number) => {
    box.style.inlineSize = `${width}px`;
    await expect.poll(() => engine.getSize().x).toBe(width);
  };
  const isAllSeen = () =>
    engine.getBounds().contains([
      [40, 0],
      [50, 24],
    ]);
  await resize(150);
  await expect.poll(isAllSeen).toBe(true);
  engine.setZoom(5, { animate: false });
  await resize(380);
  expect(engine.getZoom()).toBe(5);
});

test.each([
  ["a short pinch", { deltaY: -4, ctrlKey: true }, 1],
  ["a longer movement of two fingers", { deltaY: -10 }, 2],
  ["a movement to the side", { deltaX: -20, deltaY: -1 }, 0],
])("%s on a trackpad zooms the map only as far as intended", async (_, step, levels) => {
  const { engine } = await draw([{ geoInfo: { wmsUrl, bbox: [40, 0, 50, 24] } }]);
  const before = engine.getZoom();
  for (let index = 0; index < 15; index++) {
    const event = new WheelEvent("wheel", { ...step, bubbles: true, cancelable: true });
    // Fixed times, so that the gesture doesn't become slower when the page is busy.
    Object.defineProperty(event, "timeStamp", { value: 16 * index });
    engine.getContainer().dispatchEvent(event);
    await new Promise((resolve) => setTimeout(resolve, 40));
  }
  await expect.poll(() => engine.getZoom()).toBe(before + levels);
});
