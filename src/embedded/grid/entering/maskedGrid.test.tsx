import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { hand } from "../../../../tests/hand.ts";
import { mockIgnoredZoom } from "../../../shared/ui/zoomFixture.ts";
import { findElementBelowMask, isClickOnCover } from "./coveringElements.ts";
import { openFigureGrid } from "./figurePageFixture.ts";

/** Covers an element, as pages do while a widget is loading. */
function mask(element: HTMLElement): void {
  const { left, top, width, height } = element.getBoundingClientRect();
  const cover = document.createElement("div");
  cover.innerHTML = "<span>Loading...</span>";
  cover.style.cssText = `position:fixed;left:${left}px;top:${top}px;width:${width}px;height:${height}px`;
  document.body.append(cover);
  onTestFinished(() => cover.remove());
}

function middleOf(element: Element | undefined): readonly [number, number] {
  const { left = 0, top = 0, width = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
  return [left + width / 2, top + height / 2];
}

test("a click on the loading mask doesn't focus the grid if no figures can be entered in it", async () => {
  const { element, scroller } = await openFigureGrid({ title: "Products and What Scanners Read" });
  const place = middleOf(element.querySelector("[data-header-id=member]") ?? undefined);
  mask(element);
  await hand.click(place);
  expect(scroller).not.toHaveFocus();
});

test("on a zoomed page in Safari, other widgets and messages don't count as the mask of the grid", () => {
  const add = (style: string) => {
    const element = document.createElement("div");
    element.style.cssText = `position:fixed;${style}`;
    document.body.append(element);
    onTestFinished(() => element.remove());
    return element;
  };
  document.body.style.zoom = "0.5";
  onTestFinished(() => void document.body.style.removeProperty("zoom"));
  mockIgnoredZoom();
  const grid = add("left:0;top:0;width:100px;height:100px");
  add("left:0;top:100px;width:200px;height:200px");
  const press = (clientX: number, clientY: number) =>
    new MouseEvent("mousedown", { clientX, clientY });
  expect(isClickOnCover(press(50, 100), grid, grid)).toBe(false);
  document.body.style.zoom = "2";
  add("inset:0");
  expect(findElementBelowMask(press(50, 50), grid)).toBeUndefined();
});

test("the user can click cells through the loading mask, and enter a figure in each of them", async () => {
  const opened = await openFigureGrid({ title: "Regions with a Forecast" });
  const { element, findCells, line, sheet } = opened;
  const places = (await findCells()).map(middleOf);
  const type = async (row: number, keys: string) => {
    await hand.click(places[row] ?? [0, 0]);
    await userEvent.keyboard(keys);
  };
  await type(0, "11");
  mask(element);
  await type(2, "33{Enter}");
  await type(3, "44{Enter}");
  const rest = () => {
    line.release(0);
    return opened.isIdle;
  };
  await expect.poll(rest, { timeout: 10_000 }).toBe(true);
  const [first = "", , third = "", fourth = ""] = [0, 1, 2, 3].map(sheet.findMember);
  expect(line.saved).toEqual({ [first]: 11, [third]: 33, [fourth]: 44 });
});

test("a figure that is typed after a click through the mask is not saved if other rows are loading", async () => {
  const { element, findCells, line } = await openFigureGrid({ title: "Regions with a Forecast" });
  const places = (await findCells()).map(middleOf);
  await hand.click(element.querySelector("[data-header-id=member]") as Element);
  mask(element);
  await hand.click(places[1] ?? [0, 0]);
  await userEvent.keyboard("11{Enter}");
  await expect.element(page.getByRole("alertdialog")).toHaveTextContent("11 was not saved");
  expect(line.saved).toEqual({});
});
