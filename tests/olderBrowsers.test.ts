import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import data, {
  type BrowserName,
  type CompatStatement,
  type Identifier,
} from "@mdn/browser-compat-data/forLegacyNode";
import { API } from "typescript/sync";
import { afterAll, beforeAll, expect, test } from "vitest";
import { buildOnce } from "./buildOnce.ts";
import { type BuiltClient, buildClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { signIn } from "./signIn.ts";

const SOURCE = resolve(import.meta.dirname, "../src");

/** With the oldest browsers that the README names. */
const CLIENT = {
  product: "client",
  browsers: { chrome: 111, firefox: 121, safari_ios: 16.4 },
  code: /^(?:client|shared)\b/,
  standIns: readFileSync(join(SOURCE, "client/olderBrowsers.ts"), "utf8"),
  styles: "assets",
};
const VIEWS = {
  product: "views",
  browsers: { chrome: 118, firefox: 146, safari: 17.4 },
  code: /^(?:embedded|shared)\b/,
  standIns: "",
  styles: "embedded/parts",
};
type Product = typeof CLIENT | typeof VIEWS;

/** Whoever uses them asks first whether they are there. */
const OPTIONAL = /: (?:Clipboard\.write|Element\.currentCSSZoom|Navigator\.(?:canShare|share))$/;
/** Without them, all can be read and used as well. */
const LOOKS =
  /^(?:::selection|(?:::)?-webkit-.*|(?:animation-timeline|contain-intrinsic-size|content-visibility|cursor|forced-color-adjust|print-color-adjust|resize|scrollbar-.*|text-size-adjust|text-wrap|word-break):.*)$/;

/** Whether one of the browsers learned it later, or never. */
function isMissing(about: CompatStatement | undefined, { browsers }: Product): boolean {
  return Object.entries(browsers).some(([name, version]) => {
    const spans = [about?.support[name as BrowserName] ?? []].flat();
    const isThere = spans.some(
      ({ version_added: since, flags }) =>
        since && !flags && Number.parseFloat(since.replace("≤", "")) <= version,
    );
    return about && !isThere;
  });
}

/** As `URLSearchParams.size`, or `CloseWatcher` with all that it has. */
function listMissing(product: Product): readonly string[] {
  const owners = { ...data.api, ...data.javascript.builtins };
  return Object.keys(owners).flatMap((owner) => {
    const { __compat: whole, ...parts } = owners[owner] ?? {};
    if (isMissing(whole, product)) return owner;
    return Object.entries(parts)
      .filter(([, { __compat: about }]) => isMissing(about, product))
      .map(([part]) => `${owner}.${part.replace("_static", "")}`);
  });
}

/** Only the compiler knows whose `size` it is. */
function listUses(names: ReadonlySet<string>, folders: RegExp): readonly string[] {
  using compiler = new API({ cwd: join(SOURCE, "..") });
  const [project] = compiler.createSnapshot({ openProjects: ["tsconfig.json"] }).getProjects();
  const members = new Set([...names].map((name) => name.replace(/.*\./, "")));
  const files = readdirSync(SOURCE, { recursive: true, encoding: "utf8" }).filter(
    (file) => folders.test(file) && /(?<!\.test)\.tsx?$/.test(file),
  );
  return files.flatMap((file) => {
    const path = join(SOURCE, file);
    const found = [...readFileSync(path, "utf8").matchAll(/(\w*)\??\.(\w+)/g)].filter(
      ([, , member = ""]) => members.has(member),
    );
    const places = found.map(({ 0: part, index }) => index + part.length - 1);
    const symbols = project?.checker.getSymbolAtPosition(path, places) ?? [];
    return found.flatMap(([, object, member], index) => {
      const owner = symbols[index]?.getParent()?.name;
      const name = `${owner === "__type" ? object : owner}.${member}`;
      return names.has(name) ? `${file}: ${name}` : [];
    });
  });
}

test.each([CLIENT, VIEWS])(
  "the code of the $product uses no function that its oldest browsers lack, unless it brings one along",
  (product) => {
    const broughtAlong = product.standIns.replaceAll(".prototype", "");
    const names = listMissing(product).filter((name) => !broughtAlong.includes(`${name} ??=`));
    const uses = listUses(new Set(names), product.code);
    expect(uses.filter((use) => !OPTIONAL.test(use))).toEqual([]);
  },
);

/** At-rules, selectors, and properties with the words of their values, as in `justify-content:safe center`. */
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

test.each([CLIENT, VIEWS])(
  "no layout of the $product stands on styles that its oldest browsers lack",
  async (product) => {
    const folder = join(await buildOnce(), product.styles);
    const files = readdirSync(folder).filter((file) => file.endsWith(".css"));
    const css = files.map((file) => readFileSync(join(folder, file), "utf8")).join("");
    const missing = listStyles(css).filter(([, ...parts]) =>
      parts.some((part) => isMissing(part?.__compat, product)),
    );
    expect(missing.map(([style]) => style).filter((style) => !LOOKS.test(style))).toEqual([]);
  },
);

let built: BuiltClient;
beforeAll(async () => {
  built = await buildClient();
});
afterAll(() => built?.close());

/** A page in a browser that has none of what is missing. */
async function openOlder(product: Product) {
  const page = await built.newPage({
    permissions: ["clipboard-write"],
    serviceWorkers: "block",
    viewport: { width: 1024, height: 768 },
  });
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  await page.addInitScript((names) => {
    Reflect.set(globalThis, "disableHelpAutoLaunch", true);
    for (const name of names) {
      const [owner = "", part] = name.split(".");
      const found = Reflect.get(globalThis, owner);
      if (!part) Reflect.deleteProperty(globalThis, owner);
      else if (found) {
        Reflect.deleteProperty(found, part);
        Reflect.deleteProperty(found.prototype ?? found, part);
      }
    }
  }, listMissing(product));
  return { page, errors };
}

test("the client works in older browsers", async () => {
  const { page, errors } = await openOlder(CLIENT);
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

test("the views work in older browsers", async () => {
  const { page, errors } = await openOlder(VIEWS);
  await page.goto(`${built.address}server/viewer/`);
  await handOn(page).click(page.getByRole("button", { name: "Sign in" }));
  await page.getByRole("rowheader", { name: "Desk Compact" }).waitFor();
  expect(errors).toEqual([]);
});
