import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { IndicatorBar } from "./IndicatorBar.tsx";
import "../../shared/ui/design.css";
import "./carousel.css";

const TITLES = ["Sales", "Margin", "Stock", "Returns", "Staff", "Visitors"];

test.each([
  { position: 0, dot: 1, to: 1 },
  { position: 1, dot: 0, to: 0 },
  { position: 4, dot: 5, to: 5 },
  { position: 5, dot: 4, to: 4 },
])("at item $position, a tap on dot $dot selects item $to", async ({ position, dot, to }) => {
  const onTurn = vi.fn();
  const { container } = await render(
    <IndicatorBar
      titles={TITLES}
      position={position}
      label="Widgets"
      track={{ current: null }}
      onSelect={onTurn}
    />,
  );
  const box = container.querySelectorAll(".carousel-dot")[dot]?.getBoundingClientRect();
  if (!box) throw new Error("There is no such dot.");
  await hand.tap([box.x + box.width / 2, box.y + box.height / 2]);
  await expect.poll(() => onTurn.mock.calls).toEqual([[to]]);
});

test("arrow keys change the item, but not with Alt, because the browser then goes back", async () => {
  const onTurn = vi.fn();
  const track = { current: null };
  await render(
    <IndicatorBar titles={TITLES} position={2} label="Widgets" track={track} onSelect={onTurn} />,
  );
  await userEvent.tab();
  await userEvent.keyboard("{Alt>}{ArrowLeft}{/Alt}{ArrowRight}");
  expect(onTurn.mock.calls).toEqual([[3]]);
});
