import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { contrastOf, readColor } from "../../charts/colors.ts";
import { Segments } from "./Segments.tsx";
import "../design.css";

test("the chosen segment has an edge that weak eyes can see", async () => {
  const segments = [
    { value: "all", text: "All" },
    { value: "unread", text: "Unread" },
  ];
  const { container } = await render(
    <Segments label="Shown" segments={segments} value="all" onChange={() => {}} />,
  );
  const chosen = container.querySelector(".segment:has(:checked)") as Element;
  const { backgroundColor, boxShadow } = getComputedStyle(chosen, "::before");
  // A soft shadow is see-through.
  const edge = readColor(/^rgb\(.+?\)/.exec(boxShadow)?.[0] ?? "white");
  const face = readColor(backgroundColor);
  expect(edge && face && contrastOf(edge, face)).toBeGreaterThan(3);
});
