import { expect, test } from "vitest";
import { GestureRecognizer } from "./gestures.ts";

type Step = readonly [
  "press" | "move" | "release" | "cancel",
  time: number,
  x: number,
  id?: number,
];

function play(steps: readonly Step[], isMouse = false): string {
  const heard: string[] = [];
  const gestures = new GestureRecognizer({
    tap: () => heard.push("tap"),
    startDrag: () => ({
      move: () => heard.push("move"),
      end: () => heard.push("end"),
      cancel: () => heard.push("cancel"),
    }),
  });
  for (const [kind, time, x, id = 1] of steps) {
    if (kind === "cancel") gestures.cancel(id);
    else gestures[kind]({ id, time, isMouse, x, y: 0 });
  }
  return heard.join(" ");
}

function tapAt(time: number, x = 0): Step[] {
  return [
    ["press", time, x],
    ["release", time + 50, x],
  ];
}

test.each<[string, Step[], string]>([
  ["a quick tap is reported", tapAt(0), "tap"],
  [
    "a long touch is not a tap",
    [
      ["press", 0, 0],
      ["release", 300, 0],
    ],
    "",
  ],
  [
    "a tap counts even if the finger trembles",
    [
      ["press", 0, 0],
      ["move", 10, 6],
      ["release", 100, 3],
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
      ["press", 0, 0],
      ["move", 10, 20],
      ["move", 20, 40],
      ["release", 100, 40],
    ],
    "move move end",
  ],
  [
    "a drag is cancelled if the browser takes it over",
    [
      ["press", 0, 0],
      ["move", 10, 20],
      ["cancel", 20, 0],
    ],
    "move cancel",
  ],
  [
    "a second finger cancels the drag, and all movements until both are lifted are ignored",
    [
      ["press", 0, 0],
      ["move", 10, 20],
      ["press", 20, 90, 2],
      ["move", 30, 60],
      ["release", 40, 60],
      ["release", 50, 90, 2],
    ],
    "move cancel",
  ],
])("%s", (_, steps, expected) => {
  expect(play(steps)).toBe(expected);
});

test("a mouse click counts however long the button is held", () => {
  const click: Step[] = [
    ["press", 0, 0],
    ["release", 300, 0],
  ];
  expect(play(click, true)).toBe("tap");
});
