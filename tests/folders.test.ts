import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { parseSync } from "vite";
import { expect, test } from "vitest";

/** A folder may import only from itself, from those before it in its list, and from `shared/`. */
const FOLDER_ORDER = {
  shared: ["core", "charts", "text", "ui", "grid-cells", "dashboard-grid"],
  client: [
    "device",
    "maps",
    "connection",
    "logging",
    "login",
    "shell",
    "member-picker",
    "data-grid",
    "widgets",
    "chart-widgets",
    "grid-widgets",
    "geo-widgets",
    "filters",
    "knowledge",
    "location",
    "widget-dialogs",
    "interaction",
    "layouts",
    "dashboard",
    "catalogue",
    "offline",
    "alerts",
    "home",
    "app",
  ],
  embedded: [
    "styles",
    "text",
    "host",
    "controls",
    "window",
    "widget",
    "quick-actions",
    "import-dashboard",
    "dynamic-layout",
    "grid",
    "trellis",
    "grid-dialogs",
    "widget-linking",
    "exceptions",
    "content-editor",
    "diagnostics",
    "image-manager",
    "quick-expressions",
    "dynamic-filters",
    "recipient-filters",
    "benchmarking",
    "lookups",
    "merging",
  ],
};
const FOLDERS = Object.entries(FOLDER_ORDER).flatMap(([product, names]) =>
  names.map((name) => `${product}/${name}`),
);

/** The interface between dashboards and the contents of widgets. */
const WIDGETS_FOLDER = "client/widgets";

const SOURCE_FOLDER = resolve(import.meta.dirname, "../src");
const files = readdirSync(SOURCE_FOLDER, { recursive: true, encoding: "utf8" })
  .filter((file) => /\.tsx?$/.test(file) && !/(\.test|Fixture)\.tsx?$|\.d\.ts$/.test(file))
  .filter((file) => file.split("/").length > 2);

interface Import {
  readonly from: string;
  readonly to: string;
}

/** Returns the imports that run as soon as the file is loaded. Types and dynamic imports are left out. */
function listLoadedImports(file: string): Import[] {
  const { module } = parseSync(file, readFileSync(join(SOURCE_FOLDER, file), "utf8"));
  const imported = module.staticImports
    .filter(({ entries }) => entries.length === 0 || entries.some((entry) => !entry.isType))
    .map(({ moduleRequest }) => moduleRequest.value);
  const exported = module.staticExports
    .flatMap(({ entries }) => entries)
    .flatMap(({ isType, moduleRequest }) => (moduleRequest && !isType ? moduleRequest.value : []));
  return [...imported, ...exported].flatMap((target) => toImports(file, target));
}

/** Returns all imports of the file, including types and dynamic imports. */
function listAllImports(file: string): Import[] {
  const targets = readFileSync(join(SOURCE_FOLDER, file), "utf8").matchAll(
    /(?:from|import) ?\(?"(.+?)"/g,
  );
  return [...targets].flatMap(([, target = ""]) => toImports(file, target));
}

function toImports(from: string, target: string): Import[] {
  if (!target.startsWith(".")) return [];
  return [{ from, to: relative(SOURCE_FOLDER, resolve(SOURCE_FOLDER, dirname(from), target)) }];
}

const productOf = (file: string) => file.split("/")[0] ?? "";
const folderOf = (file: string) => file.split("/").slice(0, 2).join("/");
const rankOf = (file: string) => FOLDERS.indexOf(folderOf(file));
const isFromLaterFolder = ({ from, to }: Import) => rankOf(to) > rankOf(from);
const loadedImports = files.flatMap(listLoadedImports);
const describeImport = ({ from, to }: Import) => `${from} loads ${to}`;

test("every folder is in the list", () => {
  expect([...new Set(files.map(folderOf))].filter((name) => !FOLDERS.includes(name))).toEqual([]);
});

test("the two products never import each other, and `shared/` imports neither", () => {
  // Galleries may import data of the sample server, which is outside of `src/`.
  const isForeign = ({ from, to }: Import) =>
    ![productOf(from), "shared", ".."].includes(productOf(to));
  expect(files.flatMap(listAllImports).filter(isForeign).map(describeImport)).toEqual([]);
});

test("no folder imports code from a later one", () => {
  expect(loadedImports.filter(isFromLaterFolder).map(describeImport)).toEqual([]);
});

test("`shared/` and `client/widgets/` don't even import types from later folders", () => {
  const isBase = (file: string) =>
    productOf(file) === "shared" || folderOf(file) === WIDGETS_FOLDER;
  const imports = files.filter(isBase).flatMap(listAllImports);
  expect(imports.filter(isFromLaterFolder).map(describeImport)).toEqual([]);
});

test("only `host/` and `text/` of the embedded views use the global variables of the page", () => {
  const usesPage = (file: string) =>
    readFileSync(join(SOURCE_FOLDER, file), "utf8").includes("globalThis.");
  const others = files.filter((file) => !/^embedded\/(host|text)\//.test(file));
  expect(others.filter((file) => productOf(file) === "embedded").filter(usesPage)).toEqual([]);
});

test("no `.ts` file imports a `.tsx` file or a style sheet, so that state also runs without a page", () => {
  const isView = (file: string) => /\.(tsx|css)$/.test(file);
  expect(
    loadedImports.filter(({ from, to }) => !isView(from) && isView(to)).map(describeImport),
  ).toEqual([]);
});

test("plain scripts of pages import nothing, because the development server doesn't bundle them", () => {
  const scripts = ["client/prelude.ts", "client/device/signedIn.ts"];
  expect(scripts.flatMap(listLoadedImports).map(describeImport)).toEqual([]);
});
