import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, buildClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { signIn } from "./signIn.ts";

/** What browsers learned after the oldest ones that the client runs in. */
const YOUNGER_FUNCTIONS = [
  "AbortSignal.any",
  "ClipboardItem.supports",
  "Response.json",
  "URL.canParse",
  "URL.parse",
  "Blob.prototype.bytes",
  "Document.prototype.caretPositionFromPoint",
  "Document.prototype.startViewTransition",
  "Element.prototype.checkVisibility",
  "Element.prototype.getHTML",
  "Element.prototype.moveBefore",
  "Element.prototype.setHTMLUnsafe",
  "HTMLDialogElement.prototype.requestClose",
  "HTMLElement.prototype.hidePopover",
  "HTMLElement.prototype.showPopover",
  "HTMLElement.prototype.togglePopover",
  "Response.prototype.bytes",
];
/** The compiler names these where we use them ourselves, but packages may, too. */
const YOUNGER_LANGUAGE = [
  "Iterator.prototype.filter",
  "Iterator.prototype.flatMap",
  "Iterator.prototype.map",
  "Iterator.prototype.some",
  "Iterator.prototype.toArray",
  "Map.groupBy",
  "Object.groupBy",
  "Promise.try",
  "Promise.withResolvers",
  "RegExp.escape",
  "Set.prototype.difference",
  "Set.prototype.intersection",
  "Set.prototype.union",
];

const SOURCE = resolve(import.meta.dirname, "../src");
const STAND_INS = readFileSync(join(SOURCE, "client/olderBrowsers.ts"), "utf8");

test("the client uses no function that its oldest browsers lack, unless it brings one along", () => {
  const missing = YOUNGER_FUNCTIONS.filter((name) => !STAND_INS.includes(`${name} ??=`));
  const calls = missing.map((name) => `${name.replace(/^.*\.prototype/, "")}(`);
  const files = readdirSync(SOURCE, { recursive: true, encoding: "utf8" }).filter((file) =>
    /^(?:client|shared)\/.*(?<!\.test)\.tsx?$/.test(file),
  );
  const used = files.flatMap((file) => {
    const code = readFileSync(join(SOURCE, file), "utf8");
    return calls.filter((call) => code.includes(call)).map((call) => `${file}: ${call}`);
  });
  expect(used).toEqual([]);
});

let built: BuiltClient;
beforeAll(async () => {
  built = await buildClient();
});
afterAll(() => built?.close());

test("the client works in browsers that lack them", async () => {
  const page = await built.newPage({
    permissions: ["clipboard-write"],
    serviceWorkers: "block",
    viewport: { width: 1024, height: 768 },
  });
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  await page.addInitScript(
    (names) => {
      Reflect.set(globalThis, "disableHelpAutoLaunch", true);
      for (const name of names) {
        const path = name.split(".");
        const owner = path
          .slice(0, -1)
          .reduce((found, part) => Reflect.get(found, part), globalThis);
        Reflect.deleteProperty(owner, path.at(-1) ?? "");
      }
    },
    [...YOUNGER_FUNCTIONS, ...YOUNGER_LANGUAGE],
  );
  await page.reload();
  await signIn(page);
  await handOn(page).tap(page.getByRole("button", { name: "Sales Overview" }));
  await handOn(page).tap(page.getByRole("button", { name: "Share" }));
  await handOn(page).tap(page.getByRole("button", { name: "Copy Link" }));
  await page.getByText("Successfully copied link").first().waitFor();
  await page.locator("dialog").waitFor({ state: "detached" });

  await handOn(page).tap(page.getByRole("button", { name: "Filters" }).first());
  await handOn(page).tap(page.getByRole("dialog").getByText("Store", { exact: true }));
  await page.getByRole("dialog").getByText("Antwerp").first().waitFor();
  expect(errors).toEqual([]);
});
