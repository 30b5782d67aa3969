import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { MapBox } from "../../maps/MapBox.tsx";
import { LocationMapState } from "../panel/LocationMapState.ts";
import { PinMap } from "./PinMap.ts";
import "../../../shared/ui/design.css";

const texts = await loadTexts("english");
const HERE = { latitude: 50, longitude: 5 };
const SIZE = 300;

async function drawPins() {
  const heard: unknown[] = [];
  const state = new LocationMapState([]);
  let pinMap: PinMap | undefined;
  const draw = (element: HTMLElement) => {
    pinMap = new PinMap(element, texts, state, HERE, {
      onTap: (hostCode) => heard.push(["tap", hostCode]),
      onLongPress: (hostCode) => heard.push(["hold", hostCode]),
    });
    const pins = [{ hostCode: "S-1", position: HERE }];
    pinMap.showPins({ pins, selected: new Set(), focused: undefined, userPosition: HERE });
    return pinMap;
  };
  const { container } = await render(
    <div style={{ inlineSize: SIZE, blockSize: SIZE }}>
      <MapBox label="Map" draw={draw} />
    </div>,
  );
  const box = container.querySelector<HTMLElement>(".map-box");
  if (!box || !pinMap) throw new Error("No map was drawn.");
  const { left, top } = box.getBoundingClientRect();
  const press = async (y: number, ms = 90) => {
    await hand.hold([left + SIZE / 2, top + y], ms);
    await new Promise((resolve) => setTimeout(resolve, 50));
  };
  return { box, heard, pinMap, press, state };
}

test("a long press on a pin isn't also reported as a tap", async () => {
  const { heard, press } = await drawPins();
  await press(SIZE / 2 - 12, 450);
  expect(heard).toEqual([["hold", "S-1"]]);
  await press(SIZE / 2 - 12);
  await press(SIZE - 20);
  expect(heard.slice(1)).toEqual([
    ["tap", "S-1"],
    ["tap", undefined],
  ]);
});

test("if pins cover each other, a long press finds the visible one", async () => {
  const { heard, pinMap, press } = await drawPins();
  const pins = ["S-1", "S-2", "S-3"].map((hostCode) => ({ hostCode, position: HERE }));
  pinMap.showPins({ pins, selected: new Set(["S-2"]), focused: undefined, userPosition: HERE });
  await press(SIZE / 2 - 12, 450);
  expect(heard).toEqual([["hold", "S-2"]]);
});

test("a tap slightly below a pin finds this pin, and not a selected one beside it", async () => {
  const { heard, pinMap, press } = await drawPins();
  const { northEast, southWest } = pinMap.visibleArea;
  const besidePx = 9;
  const longitude =
    HERE.longitude + (besidePx / SIZE) * (northEast.longitude - southWest.longitude);
  const pins = [
    { hostCode: "S-1", position: HERE },
    { hostCode: "S-2", position: { ...HERE, longitude } },
  ];
  pinMap.showPins({ pins, selected: new Set(["S-2"]), focused: undefined, userPosition: HERE });
  await press(SIZE / 2 + 4);
  expect(heard).toEqual([["tap", "S-1"]]);
});

test("a map that has moved offers a new search, but a map that was only resized doesn't", async () => {
  const { box, pinMap, state } = await drawPins();
  const height = pinMap.visibleArea.northEast.latitude;
  box.style.blockSize = `${SIZE - 51}px`;
  await expect.poll(() => pinMap.visibleArea.northEast.latitude).toBeLessThan(height);
  expect(state.hasMoved).toBe(false);
  await pinMap.moveTo({ latitude: 50.01, longitude: 5.01 });
  expect(state.hasMoved).toBe(true);
});

test("the map moves up if the details of a location would cover its pin, which depends on the text size", async () => {
  const { pinMap, press, state } = await drawPins();
  const { fontSize } = document.documentElement.style;
  onTestFinished(() => {
    document.documentElement.style.fontSize = fontSize;
  });
  state.focusedCode = "S-1";
  const south = () => pinMap.visibleArea.southWest.latitude;
  const before = south();
  await press(SIZE / 2 + 8);
  expect(south()).toBe(before);
  document.documentElement.style.fontSize = "200%";
  // Two taps in quick succession would zoom.
  await new Promise((resolve) => setTimeout(resolve, 500));
  await press(SIZE / 2 + 8);
  await expect.poll(south).toBeLessThan(before);
});
