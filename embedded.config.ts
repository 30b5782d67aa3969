import react from "@vitejs/plugin-react";
import { Features, type Selector, type SelectorComponent, transform } from "lightningcss";
import { defineConfig, type Plugin, type Rolldown } from "vite";
import { licenses } from "./licenses.ts";
import { listTargets } from "./oldestBrowsers.ts";
import type { Newest } from "./src/embedded/loader.ts";
import { BASE_WEIGHT, WEIGHT } from "./src/embedded/styles/weight.ts";

/** Scripts and pages know them by these names. */
export const SHARED_PROPERTIES = new Set([
  "--room",
  "--seen-top",
  "--seen-height",
  "--columns-width",
  "--header-text-room",
  "--left-width",
  "--height-above",
  "--embedded-grid-color",
]);
const REM_PX = 16;

/** Where the design of the views begins. A grid of widgets has no looks, which its widgets would inherit. */
const DESIGN_ROOT = ":scope:not(.holds-page-widgets)";

/**
 * Keeps the views' styles to the views, and those of the page out of them: class names such as `button`
 * also exist on the pages that mount them. All our selectors weigh more than any of a page, and among
 * themselves as much as they are written. What a page has put into a view keeps the styles of that page.
 * Floating layers are styled only inside the view, so they are drawn there, as `Modal` does.
 */
export function scopeStyles(): Plugin {
  return {
    name: "orvane-scope-styles",
    enforce: "pre",
    transform: {
      filter: {
        id: {
          include: /\.css$/,
          exclude: /html-proxy|(?:sample-viewer|src\/client)\/(?!.*node_modules)/,
        },
      },
      handler: (code, filename) => {
        const styles = outweighPages(code, filename);
        return {
          code: `@scope (.embedded-view) to (.embedded-hosted > *) {\n${styles}\n}\n${repeatForFields(styles, filename)}`,
          map: null,
        };
      },
    },
  };
}

function outweighPages(css: string, filename: string): string {
  const weight = filename.endsWith("/styles/base.css") ? BASE_WEIGHT : WEIGHT;
  const { code } = transform({
    filename,
    code: Buffer.from(css),
    visitor: {
      Selector: addWeight,
      DashedIdent: (name) => (SHARED_PROPERTIES.has(name) ? name : `--embedded-${name.slice(2)}`),
      // The page says how large its own text is.
      Length: ({ unit, value }) =>
        unit === "rem" ? { unit: "px", value: value * REM_PX } : { unit, value },
    },
  });
  return code.toString().replaceAll(".weight", weight).replaceAll(":root", DESIGN_ROOT);
}

/** A nested rule has the weight of the one around it. */
function addWeight(selector: Selector): Selector {
  if (selector.some(({ type }) => type === "nesting")) return selector;
  const end = selector.findIndex(({ type }) => type === "pseudo-element");
  const weight = { type: "class", name: "weight" } as const;
  return selector.toSpliced(end < 0 ? selector.length : end, 0, weight);
}

const FIELD_TAGS = new Set(["input", "textarea"]);

/** Widgets of a page may be groups of tabs, with views in them, and in these again widgets of the page. */
const PLACES_IN_VIEWS = [0, 1, 2].map((groups) => {
  const around = ".embedded-hosted .embedded-view ".repeat(groups);
  return `${around}*:not(${around}.embedded-hosted *)`;
});

/** What has a shadow tree in a view, unless the page has put it there. */
const FIELD = `:where(.embedded-view :is(input, textarea, .code-editor)):where(${PLACES_IN_VIEWS})`;

/**
 * Safari 26.0 to 26.3 lets no rule in `@scope` reach an element with a shadow tree, such as text fields
 * and the code editor. So all rules that may be about one are written a second time, for these elements
 * alone. Elsewhere this changes nothing: of two rules with one weight, the one in `@scope` holds.
 */
function repeatForFields(styles: string, filename: string): string {
  const flat = transform({ filename, code: Buffer.from(styles), include: Features.Nesting });
  const { code } = transform({
    filename,
    code: flat.code,
    visitor: {
      Selector: narrowToFields,
      Rule: { "font-face": () => [], keyframes: () => [] },
    },
  });
  return code.toString().replaceAll(".any-field", FIELD).replaceAll(":scope", ".embedded-view");
}

function narrowToFields(selector: Selector): Selector[] {
  const start = selector.findLastIndex(({ type }) => type === "combinator") + 1;
  const subject = selector.slice(start);
  if (!subject.every(canBeField)) return [];
  const end = selector.findIndex(({ type }) => type === "pseudo-element");
  const field = { type: "class", name: "any-field" } as const;
  return [selector.toSpliced(end < 0 ? selector.length : end, 0, field)];
}

function canBeField(part: SelectorComponent): boolean {
  if (part.type === "type") return FIELD_TAGS.has(part.name);
  if (part.type === "pseudo-element") return !["before", "after", "marker"].includes(part.kind);
  return part.type !== "pseudo-class" || part.kind !== "scope";
}

const VIEWS = "/src/embedded/main.tsx";
/** Browsers may keep it for days, when all other files have new names. */
const LOADER = "embedded.js";

/** Of the languages, a page needs its own alone, which it has from the start. */
function isPart({ facadeModuleId, isDynamicEntry }: Rolldown.OutputChunk): boolean {
  return isDynamicEntry && /\/src\/embedded\/(?!text\/)/.test(facadeModuleId ?? "");
}

/** Writes down for the loader how the files of this build are called. */
function nameNewest(): Plugin {
  return {
    name: "orvane-name-newest",
    apply: "build",
    generateBundle: {
      order: "post",
      handler(_, bundle) {
        const files = Object.values(bundle);
        const loader = files.find(({ fileName }) => fileName === LOADER);
        if (loader?.type !== "chunk" || loader.imports.length > 0) {
          throw new Error("The loader has to stand alone");
        }
        const script = files.find(
          (file) => file.type === "chunk" && file.moduleIds.some((id) => id.endsWith(VIEWS)),
        );
        const styles = files.find(({ fileName }) => fileName.endsWith(".css"));
        if (!script || !styles) throw new Error("The views have no script or no styles");
        const parts = files.filter((file) => file.type === "chunk" && isPart(file));
        const newest: Newest = {
          script: script.fileName,
          styles: styles.fileName,
          parts: parts.map(({ fileName }) => fileName),
        };
        this.emitFile({ type: "asset", fileName: "newest.json", source: JSON.stringify(newest) });
      },
    },
  };
}

/** The views that the server's web viewer mounts, as files that work from any address. */
export default defineConfig({
  base: "./",
  publicDir: false,
  plugins: [react(), scopeStyles(), nameNewest(), licenses()],
  build: {
    outDir: "dist/embedded",
    target: listTargets("views"),
    sourcemap: true,
    // The loader waits for the styles of all views at once.
    cssCodeSplit: false,
    rolldownOptions: {
      input: { embedded: "src/embedded/loader.ts", views: `.${VIEWS}` },
      output: {
        // Pages know the loader by its name. All others are named after what is in them.
        entryFileNames: ({ name }) => (name === "embedded" ? LOADER : "parts/[name]-[hash].js"),
        chunkFileNames: "parts/[name]-[hash].js",
        assetFileNames: "parts/[name]-[hash][extname]",
        // What all views need comes as one file.
        codeSplitting: { groups: [{ name: "views", test: (id) => id.endsWith(VIEWS) }] },
      },
    },
  },
});
