import { expect, it } from "vitest";
import { readHeaders } from "../gridData.ts";
import { arrangeRowHeaders } from "./arrangeRowHeaders.ts";

const trees = readHeaders({
  headerTrees: [
    { id: "A", children: [{ id: "a1" }, { id: "a2" }] },
    { id: "B", children: [{ id: "b1_total" }] },
    { id: "average" },
  ],
  headerMap: { A: { text: "A & co" }, a1: { text: "a1" }, average: { text: "Average" } },
});
const all = { hidesAverages: false, hidesTotals: false };

function arrange(choice = all) {
  return arrangeRowHeaders(trees, choice, "Store", (text) => 6 * text.length);
}

function places({ headers }: ReturnType<typeof arrange>) {
  return headers.map(({ id, row, rowSpan }) => [id, row, rowSpan]);
}

it("lets a group span the rows of its children", () => {
  expect(places(arrange())).toEqual([
    ["A", 0, 2],
    ["a1", 0, 1],
    ["a2", 1, 1],
    ["B", 2, 1],
    ["b1_total", 2, 1],
    ["average", 3, 1],
  ]);
});

it("leaves no gap between the headers and the rows", () => {
  const { headers, width } = arrange();
  const [group, first, second] = headers;
  expect(first?.left).toBe(group?.width);
  expect(second?.left).toBe(first?.left);
  expect((first?.left ?? 0) + (first?.width ?? 0)).toBe(width);
  expect(headers.at(-1)).toMatchObject({ left: 0, width });
});

it("leaves out hidden summaries, and lists their rows", () => {
  const table = arrange({ hidesAverages: true, hidesTotals: true });
  expect(places(table)).toEqual([
    ["A", 0, 2],
    ["a1", 0, 1],
    ["a2", 1, 1],
  ]);
  expect([...table.hiddenRows]).toEqual(["B", "b1_total", "average"]);
});

it("limits the width of a long header, so that the rows stay visible", () => {
  const nodes = readHeaders([{ id: "sales", text: "Sales of the whole group ".repeat(10) }]);
  const { headers, width } = arrangeRowHeaders(nodes, all, "", (text) => 6 * text.length, 200);
  expect([headers[0]?.width, width]).toEqual([200, 200]);
});

it("writes the names of groups vertically if the headers would be too wide", () => {
  const turnedIn = (nodes: typeof trees, mostWidth: number) =>
    arrangeRowHeaders(nodes, all, "", (text) => 6 * text.length, mostWidth)
      .headers.filter(({ isVertical }) => isVertical)
      .map(({ id }) => id);
  const highGroups = trees.filter(({ id }) => id !== "B");
  expect(turnedIn(highGroups, 200)).toEqual([]);
  expect(turnedIn(highGroups, 90)).toEqual(["A"]);
  // A group of only one row is not high enough for vertical text.
  expect(turnedIn(trees, 90)).toEqual([]);
});
