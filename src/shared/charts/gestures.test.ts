import { expect, test } from "vitest";
import { GestureRecognizer } from "./gestures.ts";

type Step = readonly [
  "onPointerDown" | "onPointerMove" | "onPointerUp" | "onPointerCancel",
  time: number,
  x: number,
  id?: number,
];

function play(steps: readonly Step[], isMouse = false): string {
  const calls: string[] = [];
  const gestures = new GestureRecognizer({
    tap: () => calls.push("tap"),
    startDrag: () => ({
      move: () => calls.push("move"),
      end: () => calls.push("end"),
      cancel: () => calls.push("cancel"),
    }),
  });
  for (const [kind, time, x, id = 1] of steps) {
    if (kind === "onPointerCancel") gestures.onPointerCancel(id);
    else gestures[kind]({ id, time, isMouse, x, y: 0 });
  }
  return calls.join(" ");
}

function tapAt(time: number, x = 0): Step[] {
  return [
    ["onPointerDown", time, x],
    ["onPointerUp", time + 50, x],
  ];
}

test.each<[string, Step[], string]>([
  ["a quick tap is reported", tapAt(0), "tap"],
  [
    "a long touch is not a tap",
    [
      ["onPointerDown", 0, 0],
      ["onPointerUp", 300, 0],
    ],
    "",
  ],
  [
    "a tap counts even if the finger trembles",
    [
      ["onPointerDown", 0, 0],
      ["onPointerMove", 10, 6],
      ["onPointerUp", 100, 3],
    ],
    "tap",
  ],
  ["the second tap of a double tap is ignored", [...tapAt(0), ...tapAt(150)], "tap"],
  ["two taps with a very short pause both count", [...tapAt(0), ...tapAt(80)], "tap tap"],
  ["two taps with a long pause both count", [...tapAt(0), ...tapAt(600)], "tap tap"],
  ["two quick taps at different positions both count", [...tapAt(0), ...tapAt(150, 90)], "tap tap"],
  [
    "a drag reports its movements and its end",
    [
      ["onPointerDown", 0, 0],
      ["onPointerMove", 10, 20],
      ["onPointerMove", 20, 40],
      ["onPointerUp", 100, 40],
    ],
    "move move end",
  ],
  [
    "a drag is cancelled if the browser takes it over",
    [
      ["onPointerDown", 0, 0],
      ["onPointerMove", 10, 20],
      ["onPointerCancel", 20, 0],
    ],
    "move cancel",
  ],
  [
    "a second finger cancels the drag, and all movements until both are lifted are ignored",
    [
      ["onPointerDown", 0, 0],
      ["onPointerMove", 10, 20],
      ["onPointerDown", 20, 90, 2],
      ["onPointerMove", 30, 60],
      ["onPointerUp", 40, 60],
      ["onPointerUp", 50, 90, 2],
    ],
    "move cancel",
  ],
])("%s", (_, steps, expected) => {
  expect(play(steps)).toBe(expected);
});

test("a mouse click counts however long the button is held", () => {
  const click: Step[] = [
    ["onPointerDown", 0, 0],
    ["onPointerUp", 300, 0],
  ];
  expect(play(click, true)).toBe("tap");
});
