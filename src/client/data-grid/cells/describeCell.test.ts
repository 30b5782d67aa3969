import { describe, expect, it } from "vitest";
import { describeCell } from "./describeCell.ts";

const FIRST = { dataIndex: "member", groupBy: 1 };
const SECOND = { dataIndex: "member_2", groupBy: 2 };
const parent = { member: "Garden", groupBy: 1, leaf: false, hostcode: "G" };
const child = {
  member: "Garden",
  member_2: "Plants & <b>Pots</b>",
  groupBy: 2,
  leaf: true,
  hostcode: "P",
  parentHostCode: "G",
};

describe("the names of members", () => {
  it.each([
    [
      "a name has a plus arrow if rows below it can be expanded",
      parent,
      FIRST,
      { arrow: "plus", isActive: true },
    ],
    [
      "a name has a minus arrow if its row is expanded",
      { ...parent, isExpanded: true },
      FIRST,
      { arrow: "minus", isActive: true },
    ],
    ["the name of a parent is grey", child, FIRST, { arrow: undefined, isActive: false }],
    ["a name without rows below it is plain", child, SECOND, undefined],
    [
      "a name is plain if the server doesn't say whether there are rows below it",
      { member: "Garden" },
      FIRST,
      undefined,
    ],
    ["the name of a summary row is plain", { ...parent, rowId: "total" }, FIRST, undefined],
    [
      "the description of a member is plain",
      parent,
      { dataIndex: "member_kdesc", groupBy: 1 },
      undefined,
    ],
  ])("%s", (_, row, header, expected) => {
    expect(describeCell({ member_kdesc: "x", ...row }, header, true).nameLook).toEqual(expected);
    expect(describeCell(row, header, false).nameLook).toBeUndefined();
  });

  it("markup in a name is shown as text", () => {
    expect(describeCell(child, SECOND, true).text).toBe("Plants & <b>Pots</b>");
  });
});

it("marks the cells of an expanded row, except for the names of its parents", () => {
  const row = { ...child, leaf: false, isExpanded: true };
  expect(describeCell(row, FIRST, true).className).not.toContain("expanded-row");
  expect(describeCell(row, SECOND, true).className).toContain("expanded-row");
});

it("marks good and bad values in the server's style, and with a dot by default", () => {
  const row = { a: "1", a_color: "red", b: "2", b_color: "green", b_style: "highstyle-check" };
  expect(describeCell(row, { dataIndex: "a" }, true).className).toBe(
    "red default-cellHighlightingStyle",
  );
  expect(describeCell(row, { dataIndex: "b" }, true).className).toBe("green highstyle-check");
});

it.each([
  ["color: red;;font-weight:bold", "color: red;font-weight:bold;"],
  ["background:url(//spy.test/x.png);color:red", "color:red;"],
  ["background:-webkit-image-set('//spy.test/x.png' 1x);color:rgb(1 2 3)", "color:rgb(1 2 3);"],
  ["background:u\\72l(//spy.test/x.png)", ""],
  ["background:image:rest", "background:image;"],
  ["nonsense", ""],
])('reduces the server\'s style "%s" to "%s"', (style, expected) => {
  const row = { sales: "1", sales_inlineStyle: style };
  expect(describeCell({ ...row, rowId: "R-1" }, { dataIndex: "sales" }, true).style).toBe(expected);
  expect(describeCell({ ...row, rowId: "total" }, { dataIndex: "sales" }, true).style).toBe("");
});
