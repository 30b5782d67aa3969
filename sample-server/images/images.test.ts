import { expect, test } from "vitest";
import { ImageLibrary } from "./ImageLibrary.ts";

const file = new File(["<svg><script>alert(1)</script></svg>"], "a.svg");

test("scripts in an uploaded drawing don't run when a browser opens it", () => {
  const library = new ImageLibrary();
  library.upload(file, "Logos");
  const { headers } = library.getImageResponse("Logos/a.svg") ?? new Response();
  expect(headers.get("content-type")).toBe("image/svg+xml");
  expect(headers.get("x-content-type-options")).toBe("nosniff");
  const policy = headers.get("content-security-policy");
  expect(policy).toMatch(/default-src 'none'.*sandbox$/);
  expect(policy).not.toMatch(/script|allow/);
});

test.each([
  ["page.html", ""],
  ["../a.png", ""],
  ["a/b.png", ""],
  [".png", ""],
  ["a.png", "Nowhere"],
  ["a%2Fb.png", "Logos"],
])('refuses to add "%s" to the folder "%s"', (name, folder) => {
  const answer = new ImageLibrary().upload(new File([""], name), folder);
  expect(answer).toMatchObject({ success: false, message: expect.any(String) });
});
