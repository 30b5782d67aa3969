import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { contrastRatio, parseColor } from "../../shared/charts/colors.ts";
import { loadTexts } from "../../shared/text/texts.ts";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import { createSampleHost } from "../widgets/createSampleHost.ts";
import type { MapAnchor, MapSelection } from "../widgets/MapSelection.ts";
import { Widget } from "../widgets/Widget.ts";
import { GeoContent } from "./GeoContent.ts";
import { GeoWidget } from "./GeoWidget.tsx";
import "../../shared/ui/design.css";

const texts = await loadTexts("english");
const HEIGHT_PX = 500;
const BLACK = { red: 0, green: 0, blue: 0 };
const bucket = { shape: "circle", color: "#ff0000", size: 12, label: "Many" };
const block = (name: string) => ({ name, keys: [{ name: "Sales", buckets: [bucket] }] });

async function draw(legend: object = {}, widthPx = 390) {
  const renderLayers = [{ keyDim: "1 1", geoInfo: { bbox: [40, 0, 50, 10] } }];
  const widget = new Widget({
    type: "geoWidget",
    title: "Stores",
    geoData: { renderLayers, legend },
  });
  const host = createSampleHost(texts);
  const marked: { selection: MapSelection; place: MapAnchor }[] = [];
  host.events.on("mapselection", (_, selection, place) => marked.push({ selection, place }));
  const show = (isInGrid = false) => (
    <TextsProvider texts={texts}>
      <div style={{ blockSize: HEIGHT_PX, inlineSize: widthPx }}>
        {!isInGrid && <GeoWidget widget={widget} host={host} />}
      </div>
    </TextsProvider>
  );
  const { container, rerender } = await render(show());
  const findPane = () => container.querySelector<HTMLElement>(".leaflet-map-pane");
  await expect.poll(findPane).not.toBeNull();
  const map = container.querySelector(".map-box");
  const pane = findPane();
  if (!map || !pane) throw new Error("There is no map.");
  const ringOf = (selection?: MapSelection) => selection?.features[0]?.geometry.coordinates[0];
  const turn = (isInGrid: boolean) => rerender(show(isInGrid));
  return { widget, host, container, map, pane, marked, ringOf, turn };
}

test("a tap only selects a small square while the tool for this is active", async () => {
  const { map, marked, ringOf } = await draw();
  await hand.fingerOn(map).tap([200, 300]);
  expect(marked).toEqual([]);
  await page.getByRole("button", { name: texts.SELECT_PLACE }).click();
  await hand.fingerOn(map).tap([200, 300]);
  await hand.fingerOn(map).tap([220, 320]);
  await expect.poll(() => marked.length).toBe(1);
  const [{ selection, place } = {}] = marked;
  expect(selection?.crs.properties.name).toBe("EPSG:4326");
  const ring = ringOf(selection);
  expect(ring).toHaveLength(5);
  expect(ring?.at(-1)).toEqual(ring?.[0]);
  const { left, top } = map.getBoundingClientRect();
  expect(place).toMatchObject({ x: left + 200, y: top + 300, mapHeight: HEIGHT_PX });
});

test("a line around locations selects them, and doesn't move the map", async () => {
  const { container, map, marked, pane, ringOf, widget } = await draw();
  const before = pane.style.transform;
  await page.getByRole("button", { name: texts.SELECT_WITH_LASSO }).click();
  await hand.fingerOn(map).drag([100, 300], [200, 300], [200, 400], [100, 400], [100, 310]);
  await expect.poll(() => marked.length).toBe(1);
  expect(pane.style.transform).toBe(before);
  expect(marked[0]?.selection.features).toHaveLength(1);
  expect(ringOf(marked[0]?.selection)?.length).toBeGreaterThan(4);
  const shape = () => container.querySelector(".leaflet-tooltip-pane path");
  await expect.poll(shape).not.toBeNull();
  expect(shape()?.closest("svg")?.getBoundingClientRect().width).toBeGreaterThan(200);

  widget.merge({ geoData: { renderLayers: [] } });
  await expect.poll(shape).toBeNull();
});

test("a map shows a message if the images of a layer can't be loaded", async () => {
  const { container, widget } = await draw();
  const layer = (wmsUrl: string) => ({ geoInfo: { bbox: [40, 0, 50, 10], wmsUrl } });
  const show = (...addresses: string[]) =>
    widget.merge({ geoData: { renderLayers: addresses.map(layer) } });
  const pictures = () => [...container.querySelectorAll<HTMLImageElement>(".leaflet-tile")];
  const isAnswered = () => pictures().length > 0 && pictures().every(({ complete }) => complete);
  show("/server/maps/wms", "/no-server");
  await expect.poll(isAnswered).toBe(true);
  const message = page.getByText(texts.SERVER_UNABLE_TO_RESPOND);
  await expect.element(message).toBeVisible();
  show("/server/maps/wms");
  await expect.element(message).not.toBeInTheDocument();
});

test("a map keeps its position while the user is in the grid, until new data arrives", async () => {
  const { widget, host, turn } = await draw();
  const content = host.contentOf(widget, GeoContent);
  const leave = async () => {
    await expect.element(page.getByRole("button", { name: texts.ZOOM_IN })).toBeVisible();
    await turn(true);
    return content.savedView;
  };
  expect(await leave()).toBeUndefined();
  await turn(false);
  await hand.tap(page.getByRole("button", { name: texts.ZOOM_IN }));
  const left = await leave();
  expect(left).toBeDefined();
  await turn(false);
  expect(await leave()).toEqual(left);
  widget.geoData = { ...widget.geoData };
  await turn(false);
  expect(await leave()).toBeUndefined();
});

test("the active tool and the focused one can be recognised without colours", async () => {
  await draw();
  const tap = page.getByRole("button", { name: texts.SELECT_PLACE });
  const lasso = page.getByRole("button", { name: texts.SELECT_WITH_LASSO });
  await hand.tap(lasso);
  const [ground = BLACK, chosen = BLACK] = [tap, lasso].map((button) =>
    parseColor(getComputedStyle(button.element()).backgroundColor),
  );
  expect(contrastRatio(ground, chosen)).toBeGreaterThan(3);

  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.element(tap).toHaveFocus();
  const { outlineOffset, outlineWidth } = getComputedStyle(tap.element());
  // The outline must be inside the button. Outside, it would be cut off.
  expect(Number.parseFloat(outlineOffset) + Number.parseFloat(outlineWidth)).toBeLessThanOrEqual(0);
});

test("a line is cancelled if the mouse button is released outside the window", async () => {
  const { container, map } = await draw();
  await page.getByRole("button", { name: texts.SELECT_WITH_LASSO }).click();
  // Simulated pointers can't be captured, so the real method would throw.
  const capture = vi.spyOn(Element.prototype, "setPointerCapture").mockReturnValue();
  const point = (type: string, x: number) => {
    const at = { clientX: x, clientY: x, isPrimary: true };
    map.dispatchEvent(new PointerEvent(type, { bubbles: true, ...at }));
    return container.querySelector(".leaflet-tooltip-pane path");
  };
  point("pointerdown", 200);
  expect(point("pointermove", 300)).not.toBeNull();
  expect(point("lostpointercapture", 300)).toBeNull();
  expect(point("pointermove", 350)).toBeNull();
  capture.mockRestore();
});

test("the legend lists areas before markers, and can be hidden", async () => {
  const markerLegends = [block("Stores"), block("Depots")];
  const { container, widget } = await draw({ polygonLegend: block("Regions"), markerLegends }, 800);
  const titles = () =>
    [...container.querySelectorAll(".geo-legend h3")].map((each) => each.textContent);
  expect(titles()).toEqual(["Regions", "Stores", "Depots"]);
  const mark = container.querySelector(".buckets svg");
  expect(mark?.getBoundingClientRect()).toMatchObject({ width: 12, height: 12 });
  expect(mark && getComputedStyle(mark).fill).toBe("rgb(255, 0, 0)");
  const button = page.getByRole("button", { name: texts.LEGEND });
  await button.click();
  expect(titles()).toEqual([]);
  await button.click();
  expect(titles()).toHaveLength(3);
  widget.merge({ geoData: { legend: { markerLegends } } });
  await expect.poll(titles).toEqual([]);
});

test("a colour in the legend can't make the browser send a request to another server", async () => {
  const color = "url(https://elsewhere.example/seen.svg#a)";
  const keys = [{ buckets: [{ ...bucket, color }, bucket] }];
  const { container } = await draw({ markerLegends: [{ keys }] }, 800);
  const fills = [...container.querySelectorAll(".buckets svg")].map((each) =>
    each.getAttribute("fill"),
  );
  expect(fills).toEqual([null, "#ff0000"]);
});

test("on a narrow map, the legend only opens when the user wants it", async () => {
  const legend = { markerLegends: [block("Stores")] };
  const narrow = await draw(legend);
  const button = page.getByRole("button", { name: texts.LEGEND });
  await expect.element(button).toHaveAttribute("aria-pressed", "false");
  await button.click();
  await expect.poll(() => narrow.container.querySelector(".geo-legend")).not.toBeNull();
});

test("with an active tool, a tap selects locations even if touches scroll the page", async () => {
  const { container, map, marked } = await draw();
  container.style.setProperty("--chart-pointers", "none");
  const { left, top } = map.getBoundingClientRect();
  const isHit = () => map.contains(document.elementFromPoint(left + 200, top + 300));
  expect(isHit()).toBe(false);
  // The first touch after a drag only stops the movement, even if the drag was in another test.
  await hand.fingerOn(map).tap([200, 300]);
  await page.getByRole("button", { name: texts.SELECT_PLACE }).click();
  expect(isHit()).toBe(true);
  await hand.fingerOn(map).tap([200, 300]);
  await expect.poll(() => marked.length).toBe(1);
});

test("one finger moves the map if the page doesn't need to scroll", async () => {
  const { container, map, pane } = await draw();
  container.style.cssText = "overflow-y: auto; --chart-touch: pan-y pinch-zoom";
  const before = pane.style.transform;
  await hand.fingerOn(map).drag([200, 300], [200, 270], [200, 240], [200, 210]);
  await expect.poll(() => pane.style.transform).not.toBe(before);
});

test("on a page that scrolls, one finger scrolls the page and two zoom the map", async () => {
  const { container, map, pane, widget } = await draw();
  const geoInfo = { bbox: [40, 0, 50, 10], wmsUrl: "/no-server" };
  widget.merge({ geoData: { renderLayers: [{ keyDim: "1 1", geoInfo }] } });
  const tiles = () => [...map.querySelectorAll("img")].map(({ src }) => src).join();
  await expect.poll(tiles).not.toBe("");
  container.style.cssText = "block-size: 400px; overflow-y: auto; --chart-touch: pan-y pinch-zoom";
  const before = pane.style.transform;
  await hand.fingerOn(map).drag([200, 300], [200, 270], [200, 240], [200, 210]);
  await expect.poll(() => container.scrollTop).toBeGreaterThan(0);
  expect(pane.style.transform).toBe(before);

  const tilesBefore = tiles();
  const fingers = hand.fingerOn(map);
  await fingers.press([150, 250], [250, 250]);
  await fingers.move([120, 220], [280, 220]);
  await fingers.move([90, 190], [310, 190]);
  await fingers.lift();
  await expect.poll(tiles).not.toBe(tilesBefore);
});

test("on a page that scrolls, a wheel scrolls the page, and only zooms the map with Ctrl", async () => {
  const { container, pane } = await draw();
  container.style.cssText = "block-size: 400px; overflow-y: auto; --chart-touch: pan-y pinch-zoom";
  const roll = (ctrlKey: boolean) => {
    const event = new WheelEvent("wheel", {
      deltaY: 100,
      ctrlKey,
      bubbles: true,
      cancelable: true,
    });
    // The page scrolls unless the map has prevented it.
    return pane.dispatchEvent(event) ? "page" : "map";
  };
  expect([roll(false), roll(true)]).toEqual(["page", "map"]);
  container.style.overflowY = "visible";
  expect([roll(false), roll(true)]).toEqual(["map", "map"]);
});
