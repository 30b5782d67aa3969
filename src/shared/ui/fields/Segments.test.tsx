import { expect, onTestFinished, test } from "vitest";
import { cdp } from "vitest/browser";
import { render } from "vitest-browser-react";
import { contrastOf, readColor } from "../../charts/colors.ts";
import { Segments } from "./Segments.tsx";
import "../design.css";

test("the chosen segment has an edge for who asks for more contrast", async () => {
  const features = [{ name: "prefers-contrast", value: "more" }];
  await cdp().send("Emulation.setEmulatedMedia", { features });
  onTestFinished(async () => {
    await cdp().send("Emulation.setEmulatedMedia", { features: [] });
  });
  const segments = [
    { value: "all", text: "All" },
    { value: "unread", text: "Unread" },
  ];
  const { container } = await render(
    <Segments label="Shown" segments={segments} value="all" onChange={() => {}} />,
  );
  const chosen = container.querySelector(".segment:has(:checked)") as Element;
  const { boxShadow } = getComputedStyle(chosen, "::before");
  // A soft shadow is see-through.
  const edge = readColor(/^rgb\(.+?\)/.exec(boxShadow)?.[0] ?? "white");
  const ground = readColor(
    getComputedStyle(container.firstElementChild as Element).backgroundColor,
  );
  expect(edge && ground && contrastOf(edge, ground)).toBeGreaterThan(3);
});
