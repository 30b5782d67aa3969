import { expect, test } from "vitest";
import { movePastNextWidget } from "./gridArrangement.ts";

test("each key press moves a widget past the next one, until there is none", () => {
  const place = (i: string, x: number, y: number, w: number) => ({ i, x, y, w, h: 4 });
  let layout = [
    place("a", 0, 0, 6),
    place("b", 6, 0, 6),
    place("c", 0, 4, 12),
    place("d", 0, 8, 6),
  ];
  const press = (rows: number) => {
    const from = layout.find(({ i }) => i === "a") ?? place("a", 0, 0, 6);
    const item = { ...from, y: from.y + rows };
    layout = movePastNextWidget(layout.with(0, item), item, from, 12).map(({ i, x, y, w }) =>
      place(i, x, y, w),
    );
    return layout.map(({ i, y }) => `${i}${y}`).join(" ");
  };
  expect(press(1)).toBe("a8 b0 c4 d12");
  expect(press(1)).toBe("a12 b0 c4 d8");
  expect(press(1)).toBe("a12 b0 c4 d8");
  expect(press(-1)).toBe("a8 b0 c4 d12");
  expect(press(-1)).toBe("a0 b0 c4 d8");
});
