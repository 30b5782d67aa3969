import { expect, test } from "vitest";
import { LoadMask } from "./LoadMask.ts";

test("the mask stays until its last holder is done and shows the newest text", () => {
  const mask = new LoadMask();
  const releaseFirst = mask.show("Loading");
  const releaseSecond = mask.show("Saving");
  expect(mask.text).toBe("Saving");

  releaseSecond();
  releaseSecond();
  expect([mask.isBlocking, mask.text]).toEqual([true, "Loading"]);
  releaseFirst();
  expect(mask.isBlocking).toBe(false);
});

test("an invisible hold blocks without a sign, and never hides a visible one", () => {
  const mask = new LoadMask();
  const release = mask.show("", { invisible: true });
  expect([mask.isBlocking, mask.isVisible]).toEqual([true, false]);

  mask.show("Loading");
  expect(mask.isVisible).toBe(true);
  release();
  expect(mask.text).toBe("Loading");
});
