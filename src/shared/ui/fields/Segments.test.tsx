import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { contrastRatio, parseColor } from "../../charts/colors.ts";
import { Segments } from "./Segments.tsx";
import "../design.css";

const segments = [
  { value: "all", text: "All" },
  { value: "unread", text: "Unread" },
];

test("scripts find the selected segment by its class", async () => {
  const draw = (value: string) => (
    <Segments label="Shown" segments={segments} value={value} onChange={() => {}} />
  );
  const { container, rerender } = await render(draw("all"));
  const listChosen = () =>
    [...container.querySelectorAll<HTMLElement>(".selected-tab")].map((tab) => tab.dataset.itemId);
  expect(listChosen()).toEqual(["all"]);
  await rerender(draw("unread"));
  expect(listChosen()).toEqual(["unread"]);
});

test("the edge of the selected segment has enough contrast", async () => {
  const { container } = await render(
    <Segments label="Shown" segments={segments} value="all" onChange={() => {}} />,
  );
  const chosen = container.querySelector(".segment:has(:checked)") as Element;
  const { backgroundColor, boxShadow } = getComputedStyle(chosen, "::before");
  // Only finds the opaque shadow, not the soft one, whose colour is half-transparent.
  const edge = parseColor(/^rgb\(.+?\)/.exec(boxShadow)?.[0] ?? "white");
  const face = parseColor(backgroundColor);
  expect(edge && face && contrastRatio(edge, face)).toBeGreaterThan(3);
});
