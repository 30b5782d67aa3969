import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../text/texts.ts";
import { LoadingDots } from "./LoadingDots.tsx";
import { TextsProvider } from "./TextsContext.tsx";
import "./design.css";

test("the loading dots appear only after a moment", async () => {
  const { container } = await render(
    <TextsProvider texts={await loadTexts("english")}>
      <LoadingDots />
    </TextsProvider>,
  );
  const dots = container.firstElementChild as HTMLElement;
  const strengthAfter = (ms: number) => {
    for (const animation of dots.getAnimations()) animation.currentTime = ms;
    return getComputedStyle(dots).opacity;
  };
  expect([strengthAfter(100), strengthAfter(1000)]).toEqual(["0", "1"]);
});
