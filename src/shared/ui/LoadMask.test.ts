import { expect, test } from "vitest";
import { LoadMask } from "./LoadMask.ts";

test("the load mask shows the latest text and stays until all callers have released it", () => {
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
