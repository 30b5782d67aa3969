import { expect, test } from "vitest";
import { backgroundImageOf, tabBackgroundOf } from "./background.ts";

const BASE = "https://server.test/server";
const color = { r: 10, g: 20, b: 30, a: 50 };

test.each([
  ["None", undefined],
  ["", undefined],
  [null, undefined],
  ["hall.png", `url("${BASE}/UploadedImages/hall.png")`],
  ["UploadedImages/a/hall.png", `url("${BASE}/UploadedImages/a/hall.png")`],
  ["Hall #2.png", `url("${BASE}/UploadedImages/Hall %232.png")`],
  ['a"b\\c.png', `url("${BASE}/UploadedImages/a\\"b\\\\c.png")`],
])("the picture %j is the style %j", (name, style) => {
  expect(backgroundImageOf(name, BASE)).toBe(style);
});

test.each([
  [
    "a colour",
    { backgroundType: "color", backgroundColor: color, backgroundImage: "None" },
    { backgroundColor: "rgba(10,20,30,0.5)" },
  ],
  ["a colour where no picture is named", { backgroundColor: color, backgroundImage: "" }, {}],
  [
    "a picture, which no colour covers",
    { backgroundType: "image", backgroundColor: color, backgroundImage: "hall.png" },
    {
      backgroundColor: "rgba(255, 255, 255, 0)",
      backgroundImage: `url("${BASE}/UploadedImages/hall.png")`,
    },
  ],
  ["nothing", {}, {}],
])("a tab may have %s", (_, properties, style) => {
  expect(tabBackgroundOf(properties, BASE)).toEqual(style);
});
