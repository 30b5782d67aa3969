import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";
import { SHARED_PROPERTIES } from "../embedded.config.ts";

const SOURCE = resolve(import.meta.dirname, "../src");

test("custom properties that scripts set for the embedded views keep their names in the build", () => {
  const set = readdirSync(SOURCE, { recursive: true, encoding: "utf8" })
    .filter((file) => /^(embedded|shared)\/.*(?<!\.test)\.tsx?$/.test(file))
    .flatMap(
      (file) => readFileSync(join(SOURCE, file), "utf8").match(/(?<=")--[\w-]+(?=")/g) ?? [],
    );
  expect(set).not.toEqual([]);
  expect(set.filter((name) => !SHARED_PROPERTIES.has(name))).toEqual([]);
});
