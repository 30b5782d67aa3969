import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import data, { type Identifier } from "@mdn/browser-compat-data/forLegacyNode";
import { type FileSystemCallbacks, serverFS } from "typescript/fs";
import { API } from "typescript/sync";
import { expect, test } from "vitest";
import { OLDEST_BROWSERS, type Product } from "../oldestBrowsers.ts";
import { buildOnce } from "./buildOnce.ts";
import { isMissing, listMissing, listMissingOptions } from "./missingFeatures.ts";

const ROOT = resolve(import.meta.dirname, "..");
const read = (path: string) => readFileSync(join(ROOT, path), "utf8");

const PRODUCTS = [
  {
    product: "client",
    entries: ["src/client/main.tsx", "src/client/prelude.ts"],
    styles: "assets",
  },
  {
    product: "views",
    entries: ["src/embedded/main.tsx", "src/embedded/loader.ts"],
    styles: "embedded/parts",
  },
] as const;

test("the README lists the oldest supported browsers of both products", () => {
  const named = read("README.md").match(/Safari [\d.]+ \(iOS.*?Firefox [\d.]+/g);
  const promised = Object.values(OLDEST_BROWSERS).map(
    ({ safari, chrome, firefox }) =>
      `Safari ${safari} (iOS ${safari}), Chrome and Edge ${chrome}, Firefox ${firefox}`,
  );
  expect(named).toEqual(promised);
});

/** The functions that the client adds to older browsers, such as `AbortSignal.any`. */
const POLYFILLS = Array.from(
  read("src/client/olderBrowsers.ts").matchAll(/^([\w.]+) \?\?=/gm),
  ([, name = ""]) => name.replace(".prototype", ""),
);

test("the client adds no function that all supported browsers have", () => {
  const missing = listMissing("client");
  expect(POLYFILLS.filter((name) => !missing.includes(name))).toEqual([]);
});

const ALLOWED = new Set([
  // The code checks whether the browser has these before it uses them.
  "Window.ClipboardItem",
  "Clipboard.write",
  "Element.currentCSSZoom",
  "IDBFactory.databases",
  "Navigator.canShare",
  "Navigator.share",
  "Window.requestIdleCallback",
  // The client's own `checkVisibility` for older browsers supports this option.
  "CheckVisibilityOptions.checkVisibilityCSS",
  // Safari accepts these, although the compatibility data says that it lacks them.
  "Notification.tag",
  "NotificationOptions.data",
]);
const isAllowed = (name: string, product: Product) =>
  ALLOWED.has(name) || (product === "client" && POLYFILLS.includes(name));

const DECLARED =
  /^(?:interface |declare (?:var|function|namespace) | {4}(?:readonly |get |set |const )?)(\w+)/;

/** Returns what each line of TypeScript's types for browsers declares, such as `Window.name`. */
function listDeclaredNames(lines: readonly string[]): readonly string[] {
  let owner = "";
  return lines.map((line) => {
    const [head = "", name = ""] = DECLARED.exec(line) ?? [];
    if (head.startsWith(" ")) return `${owner}.${name}`;
    owner = name || owner;
    return head.startsWith("declare") ? `Window.${name}` : "";
  });
}

/**
 * Renames everything in TypeScript's types that the oldest supported browsers lack, including options of
 * functions. The compiler then reports code that uses it.
 */
function hideMissingFeatures(types: string, product: Product): string {
  const lines = types.split("\n");
  const names = listDeclaredNames(lines);
  const missing = new Set(listMissing(product));
  for (const [index, name] of names.entries()) {
    const optionTypes = lines[index]?.match(/\b[A-Z]\w+/g) ?? [];
    for (const option of listMissingOptions(name, product)) {
      for (const type of optionTypes) missing.add(`${type}.${option}`);
    }
  }
  const isHidden = (name = "") => missing.has(name) && !isAllowed(name, product);
  return lines
    .map((line, index) => (isHidden(names[index]) ? line.replace(DECLARED, "$&Missing") : line))
    .join("\n");
}

const FILE_SYSTEM: Omit<FileSystemCallbacks, "readFile"> = {
  directoryExists: serverFS.useOS,
  fileExists: serverFS.useOS,
  getAccessibleEntries: serverFS.useOS,
  realpath: serverFS.useOS,
  stat: serverFS.useOS,
  writeFile: serverFS.useOS,
  removeFile: serverFS.useOS,
};

test.each(PRODUCTS)(
  "the oldest supported browsers have all functions that the code uses: $product",
  ({ product, entries }) => {
    const readFile = (path: string) =>
      /\/lib\.[\w.]+\.d\.ts$/.test(path)
        ? hideMissingFeatures(readFileSync(path, "utf8"), product)
        : serverFS.useOS;
    using compiler = new API({ cwd: ROOT, fs: { ...FILE_SYSTEM, readFile } });
    const { options } = compiler.parseConfigFile("tsconfig.json");
    // Without Node's types, which declare many functions that browsers lack.
    const program = compiler.createProgram(
      ["src/globals.d.ts", ...entries].map((path) => join(ROOT, path)),
      { ...options, types: ["vite/client"] },
    );
    const found = program.getSemanticDiagnostics();
    expect(found.map(({ fileName, text }) => `${fileName}: ${text}`)).toEqual([]);
  },
);

/** Older browsers may ignore these styles, because everything can still be read and used without them. */
const OPTIONAL_STYLES =
  /^(?:::selection|(?:::)?-webkit-.*|(?:animation-timeline|contain-intrinsic-size|content-visibility|cursor|forced-color-adjust|print-color-adjust|reading-flow|resize|scrollbar-.*|text-size-adjust|text-wrap|word-break):.*)$/;

/**
 * Returns all at-rules, selectors and properties, each with its compatibility data. Properties include the
 * words of their values, as in `justify-content:safe center`.
 */
function listStyles(css: string): readonly (readonly [string, ...(Identifier | undefined)[]])[] {
  const { "at-rules": rules, properties, selectors } = data.css;
  return [
    ...Array.from(css.matchAll(/@([a-z-]+)/g), ([all, name = ""]) => [all, rules?.[name]] as const),
    ...Array.from(
      css.matchAll(/::?([a-z-]+)(?=[^;{}]*\{)/g),
      ([all, name = ""]) => [all, selectors?.[name]] as const,
    ),
    ...Array.from(
      css.matchAll(/(?<=[{;])([a-z-]+):([^;{}]+)(?=[;}])/g),
      ([all, name = "", value = ""]) => {
        const property = properties?.[name];
        const words = value.match(/[a-z-]+/g) ?? [];
        return [all, property, ...words.map((word) => property?.[word])] as const;
      },
    ),
  ];
}

test.each(PRODUCTS)(
  "the oldest supported browsers have all styles that the layout needs: $product",
  async ({ product, styles }) => {
    const folder = join(await buildOnce(), styles);
    const files = readdirSync(folder).filter((file) => file.endsWith(".css"));
    const css = files.map((file) => readFileSync(join(folder, file), "utf8")).join("");
    const missing = listStyles(css).filter(([, ...parts]) =>
      parts.some((part) => isMissing(part?.__compat, product)),
    );
    expect(missing.map(([style]) => style).filter((style) => !OPTIONAL_STYLES.test(style))).toEqual(
      [],
    );
  },
);
