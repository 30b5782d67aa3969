import { expect, test } from "vitest";
import { backgroundImageCssOf, tabBackgroundStyleOf } from "./backgroundStyles.ts";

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
])("the image %j gets the style %j", (name, style) => {
  expect(backgroundImageCssOf(name, BASE)).toBe(style);
});

test.each([
  [
    "a colour",
    { backgroundType: "color", backgroundColor: color, backgroundImage: "None" },
    { backgroundColor: "rgba(10,20,30,0.5)" },
  ],
  ["no colour if the server names no image", { backgroundColor: color, backgroundImage: "" }, {}],
  [
    "an image without a colour",
    { backgroundType: "image", backgroundColor: color, backgroundImage: "hall.png" },
    {
      backgroundColor: "rgba(255, 255, 255, 0)",
      backgroundImage: `url("${BASE}/UploadedImages/hall.png")`,
    },
  ],
  ["no background", {}, {}],
])("a tab can have %s", (_, properties, style) => {
  expect(tabBackgroundStyleOf(properties, BASE)).toEqual(style);
});
