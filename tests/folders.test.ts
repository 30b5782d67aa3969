import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { parseSync } from "vite";
import { expect, test } from "vitest";

/** Each folder may load only from itself and from those before it. */
const FOLDERS = [
  "core",
  "charts",
  "text",
  "device",
  "ui",
  "maps",
  "embedded",
  "connection",
  "logging",
  "login",
  "shell",
  "widgets",
  "chart-widgets",
  "grid-widgets",
  "geo-widgets",
  "member-picker",
  "filters",
  "knowledge",
  "location",
  "explorer",
  "interaction",
  "layouts",
  "dashboard",
  "catalogue",
  "offline",
  "alerts",
  "home",
  "app",
];

const SOURCE = resolve(import.meta.dirname, "../src");
const files = readdirSync(SOURCE, { recursive: true, encoding: "utf8" })
  .filter((file) => /\.tsx?$/.test(file) && !/(\.test|Fixture)\.tsx?$|\.d\.ts$/.test(file))
  .filter((file) => file.includes("/"));

interface Load {
  readonly from: string;
  readonly to: string;
}

/** What a file really loads: types come for free. */
function loadsOf(file: string): Load[] {
  const { module } = parseSync(file, readFileSync(join(SOURCE, file), "utf8"));
  const imported = module.staticImports
    .filter(({ entries }) => entries.length === 0 || entries.some((entry) => !entry.isType))
    .map(({ moduleRequest }) => moduleRequest.value);
  const exported = module.staticExports
    .flatMap(({ entries }) => entries)
    .flatMap(({ isType, moduleRequest }) => (moduleRequest && !isType ? moduleRequest.value : []));
  return [...imported, ...exported]
    .filter((target) => target.startsWith("."))
    .map((target) => ({
      from: file,
      to: relative(SOURCE, resolve(SOURCE, dirname(file), target)),
    }));
}

const folderOf = (file: string) => file.split("/")[0] ?? "";
const loads = files.flatMap(loadsOf);
const show = ({ from, to }: Load) => `${from} loads ${to}`;

test("every folder has its place in the order", () => {
  expect([...new Set(files.map(folderOf))].filter((name) => !FOLDERS.includes(name))).toEqual([]);
});

test("no folder loads from one that comes after it", () => {
  const rank = (file: string) => FOLDERS.indexOf(folderOf(file));
  expect(loads.filter(({ from, to }) => rank(to) > rank(from)).map(show)).toEqual([]);
});

test("state runs without a page: no .ts file loads a view or a style sheet", () => {
  const isView = (file: string) => /\.(tsx|css)$/.test(file);
  expect(loads.filter(({ from, to }) => !isView(from) && isView(to)).map(show)).toEqual([]);
});
