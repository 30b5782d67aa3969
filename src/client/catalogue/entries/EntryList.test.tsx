import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand, tapLater } from "../../../../tests/hand.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { ignoreStrayTaps } from "../../../shared/ui/input/taps.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { EntryList } from "./EntryList.tsx";
import type { Entry } from "./entries.ts";
import "../../../shared/ui/design.css";

const texts = await loadTexts("english");
ignoreStrayTaps("body");

const entries = Array.from({ length: 5000 }, (_, index): Entry => {
  const isFolder = index < 3;
  return {
    id: isFolder ? "" : String(index),
    name: isFolder ? `Folder ${index}` : `<b>Report</b> ${index}`,
    path: `/${index}`,
    isFolder,
    type: "published",
    categoryId: 1,
    isFavorite: false,
    isHome: false,
    lastAccessed: 0,
    image: undefined,
    badge: undefined,
  };
});

async function show(props: Partial<Parameters<typeof EntryList>[0]> = {}) {
  const onOpen = vi.fn();
  const onHold = vi.fn();
  const screen = await render(
    <TextsProvider texts={texts}>
      <div style={{ display: "flex", flexDirection: "column", blockSize: 700 }}>
        <EntryList
          itemId="dashboards"
          label="Dashboards"
          entries={entries}
          viewMode="grid"
          emptyState="Nothing"
          onOpen={onOpen}
          onLongPress={onHold}
          {...props}
        />
      </div>
    </TextsProvider>,
  );
  const scroller = screen.container.querySelector(".entry-scroller");
  if (!scroller) throw new Error("There is no list.");
  return { onHold, onOpen, scroller, screen };
}

test.each(["grid", "list"] as const)(
  "a %s of 5,000 entries draws only a few of them",
  async (viewMode) => {
    const { scroller, screen } = await show({ viewMode });
    const count = () => scroller.querySelectorAll("li.entry").length;
    expect(count()).toBeLessThan(60);
    await expect.element(screen.getByText("<b>Report</b> 3", { exact: true })).toBeVisible();
    scroller.scrollTop = scroller.scrollHeight;
    await expect.element(screen.getByText("<b>Report</b> 4999")).toBeVisible();
    expect(count()).toBeLessThan(60);
  },
);

test.each([390, 800])(
  "at %i px, images have the same left edge in the grid and in the list",
  async (width) => {
    const { innerHeight, innerWidth } = window;
    onTestFinished(() => page.viewport(innerWidth, innerHeight));
    await page.viewport(width, 740);
    const lefts = [];
    for (const viewMode of ["grid", "list"] as const) {
      const { scroller } = await show({ entries: entries.slice(3), viewMode });
      await expect.poll(() => scroller.querySelector(".entry-picture")).toBeTruthy();
      lefts.push(scroller.querySelector(".entry-picture")?.getBoundingClientRect().left);
    }
    expect(lefts[1]).toBe(lefts[0]);
  },
);

test("dashboards with the same name show their folders", async () => {
  const [sample] = entries.slice(3);
  if (!sample) throw new Error("There is no dashboard.");
  const named = [
    ["Sales", "/Published/Sales"],
    ["Stock", "/Published/Stock"],
    ["sales", "/Private/My+Copies/sales"],
  ].map(([name = "", path = ""]) => ({ ...sample, id: path, name, path }));
  const { screen } = await show({ entries: named });
  await expect.element(screen.getByRole("button").first()).toBeVisible();
  const texts = screen
    .getByRole("button")
    .elements()
    .map(({ textContent }) => textContent?.trim());
  expect(texts).toEqual(["SalesPublished", "Stock", "salesPrivate / My Copies"]);
});

test("starts at the given scroll position, and reports when it has scrolled", async () => {
  const onScroll = vi.fn();
  const { onOpen, scroller } = await show({ scrollTop: 40_000, onScroll });
  expect(scroller.scrollTop).toBe(40_000);
  await expect.poll(() => onScroll.mock.lastCall).toEqual([40_000]);
  const box = scroller.getBoundingClientRect();
  const seen = document.elementFromPoint(box.left + 60, box.top + 300)?.closest("button");
  seen?.click();
  const name = seen?.textContent.trim() ?? "";
  expect(name).toContain("<b>Report</b>");
  expect(onOpen).toHaveBeenCalledWith(expect.objectContaining({ name }));
});

test.each([
  ["far down", 20_000],
  ["to its end", Number.MAX_SAFE_INTEGER],
])(
  "turning the device keeps the first entry visible in a list that is scrolled %s",
  async (_, scrollTop) => {
    const { scroller, screen } = await show();
    const turn = (width: number) => {
      screen.container.style.width = `${width}px`;
    };
    const findFirst = () => {
      const { top } = scroller.getBoundingClientRect();
      const tiles = [...scroller.querySelectorAll("li.entry")];
      return tiles.find((tile) => tile.getBoundingClientRect().top >= top);
    };
    // Trimmed, because the spaces around the name depend on the icons, which are missing while the list
    // scrolls fast.
    const nameFirst = () => findFirst()?.textContent.trim() ?? "";
    turn(390);
    await expect.poll(() => findFirst()?.clientWidth).toBeLessThan(180);
    scroller.scrollTo({ top: scrollTop });
    await expect.poll(nameFirst).toContain("Report");
    const name = nameFirst();
    const place = scroller.scrollTop;

    turn(844);
    await expect.poll(() => findFirst()?.clientWidth).toBeGreaterThan(180);
    await expect.element(screen.getByText(name, { exact: true })).toBeInViewport();
    for (let frame = 0; frame < 2; frame += 1) await new Promise(requestAnimationFrame);
    turn(390);
    await expect.poll(nameFirst).toBe(name);
    expect(scroller.scrollTop).toBe(place);
  },
);

test("the content above the entries scrolls with them", async () => {
  const { scroller, screen } = await show({
    children: <div style={{ flex: "none", blockSize: 300 }}>News</div>,
  });
  const first = screen.getByText("Folder 0").element().getBoundingClientRect();
  expect(first.top - scroller.getBoundingClientRect().top).toBeGreaterThan(300);
  scroller.scrollTop = 20_000;
  const { top, bottom } = scroller.getBoundingClientRect();
  await vi.waitFor(() => {
    const boxes = [...scroller.querySelectorAll("li.entry")].map((tile) =>
      tile.getBoundingClientRect(),
    );
    expect(Math.min(...boxes.map((box) => box.top))).toBeLessThan(top);
    expect(Math.max(...boxes.map((box) => box.bottom))).toBeGreaterThan(bottom);
  });
});

/** When an entry is opened, it disappears, and the next ones move up. */
function Folders({ onOpen }: { onOpen: (name: string) => void }) {
  const [shown, setShown] = useState(entries.slice(0, 10));
  const open = ({ name }: Entry) => {
    onOpen(name);
    setShown(shown.slice(1));
  };
  return (
    <EntryList
      itemId="dashboards"
      label="Dashboards"
      entries={shown}
      viewMode="grid"
      emptyState="Nothing"
      onOpen={open}
      onLongPress={() => false}
    />
  );
}

async function openFolders(onOpen: (name: string) => void) {
  const screen = await render(
    <TextsProvider texts={texts}>
      <Folders onOpen={onOpen} />
    </TextsProvider>,
  );
  return (name: string): [x: number, y: number] => {
    const { x, y } = screen.getByText(name).element().getBoundingClientRect();
    return [x + 5, y + 5];
  };
}

test("a double tap on a folder opens nothing inside it", async () => {
  const onOpen = vi.fn();
  const placeOf = await openFolders(onOpen);
  await hand.tap(placeOf("Folder 0"));
  await expect.poll(() => onOpen.mock.calls.length).toBe(1);
  await hand.tap(placeOf("Folder 1"));
  await hand.tap(placeOf("Folder 2"));
  await vi.waitFor(() => expect(onOpen.mock.calls).toEqual([["Folder 0"], ["Folder 2"]]));
});

test("a second tap on a folder that opens slowly opens nothing inside it", async () => {
  const busyMs = 1000;
  const onOpen = vi.fn(() => {
    const end = performance.now() + busyMs;
    while (performance.now() < end);
  });
  const placeOf = await openFolders(onOpen);
  const place = placeOf("Folder 0");
  await tapLater(place, busyMs / 2);
  await hand.tap(place);
  await new Promise((resolve) => setTimeout(resolve, busyMs / 2));
  expect(onOpen.mock.calls).toEqual([["Folder 0"]]);
});

test("a long press doesn't open the dashboard, but the next tap does", async () => {
  const { onHold, onOpen, screen } = await show();
  const tile = screen.getByText("<b>Report</b> 3", { exact: true }).element();
  await hand.hold(tile);
  expect(onHold.mock.calls).toEqual([[entries[3], tile.closest("button")]]);
  expect(onOpen).not.toHaveBeenCalled();
  await hand.tap(tile);
  await expect.poll(() => onOpen.mock.calls.length).toBe(1);
});

test("a dashboard with the keyboard focus has an outline on all sides", async () => {
  const { screen } = await show({ entries: entries.slice(3, 5) });
  const tile = screen.getByRole("button").first();
  const readTop = async () => {
    const base64 = await page.screenshot({ element: tile, save: false });
    const image = new Image();
    image.src = `data:image/png;base64,${base64}`;
    await image.decode();
    const context = document.createElement("canvas").getContext("2d");
    context?.drawImage(image, -image.width / 2, 0);
    return context?.getImageData(0, 1, 1, 1).data.join();
  };
  const before = await readTop();
  await hand.press("Tab");
  await expect.element(tile).toHaveFocus();
  expect(await readTop()).not.toBe(before);
});

test("shortened names still show where they differ", async () => {
  const long = "Development of Sales in Belgium, Luxembourg and the Netherlands, 202";
  const named = entries.slice(3, 5).map((entry, index) => ({ ...entry, name: long + index }));
  const { scroller, screen } = await show({ entries: named });
  const names = [...scroller.querySelectorAll(".db-title")];
  expect(names.map(({ textContent }) => textContent?.trim())).toEqual([
    expect.stringMatching(/^Development.*… .*2020$/),
    expect.stringMatching(/^Development.*… .*2021$/),
  ]);
  expect(names.every((name) => name.scrollHeight <= name.clientHeight + 1)).toBe(true);
  // Screen readers read the whole name.
  await expect.element(screen.getByRole("button", { name: `${long}1`, exact: true })).toBeVisible();
});

test.each(["Sales by Department 202", "売上レポート2026年第1四半期 "])(
  "on a phone, names of folders that start with “%s” show where they differ",
  async (start) => {
    const { innerHeight: height, innerWidth: width } = window;
    onTestFinished(() => page.viewport(width, height));
    await page.viewport(360, 740);
    const named = entries.slice(0, 3).map((entry, index) => ({ ...entry, name: start + index }));
    const { scroller } = await show({ entries: named });
    const names = [...scroller.querySelectorAll(".db-title")];
    expect(names.map(({ textContent }) => textContent?.at(-1))).toEqual(["0", "1", "2"]);
    expect(names.every((name) => name.scrollHeight <= name.clientHeight + 1)).toBe(true);
  },
);

test.each([{ path: "/Sales" }, { id: "0" }])(
  "dashboards with the same values in %o are each drawn once after scrolling",
  async (same) => {
    const alike = entries.map((entry) => (entry.isFolder ? entry : { ...entry, ...same }));
    const { scroller, screen } = await show({ entries: alike });
    for (const top of [1000, 20_000]) {
      scroller.scrollTop = top;
      await expect
        .poll(() => screen.getByText("<b>Report</b> 3", { exact: true }).query())
        .toBeNull();
    }
    expect(scroller.querySelectorAll("li.entry").length).toBeLessThan(60);
  },
);
