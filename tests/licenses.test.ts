import { build } from "vite";
import { expect, test } from "vitest";
import { licenses } from "../licenses.ts";

test("the build contains the licences of all its packages, also of those with fonts only", async () => {
  const built = await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    plugins: [licenses()],
    build: {
      write: false,
      assetsInlineLimit: 0,
      rolldownOptions: { input: ["jsbarcode", "src/shared/ui/design.css"] },
    },
  });
  const files = [built].flat().flatMap((output) => ("output" in output ? output.output : []));
  const list = files.find(({ fileName }) => fileName === "licenses.md");
  const text = list?.type === "asset" ? String(list.source) : "";
  expect(text.match(/^## \S+/gm)).toEqual(["## @fontsource-variable/open-sans", "## jsbarcode"]);
  expect(text).toMatch(/^## jsbarcode .*\n\nCopyright \(c\) 2016/m);
  expect(text).toContain("SIL OPEN FONT LICENSE");
});
