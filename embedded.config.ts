import react from "@vitejs/plugin-react";
import { Features, type Selector, type SelectorComponent, transform } from "lightningcss";
import { defineConfig, type Plugin, type Rolldown } from "vite";
import { licenses } from "./licenses.ts";
import { listBuildTargets } from "./oldestBrowsers.ts";
import type { NewestFiles } from "./src/embedded/loader.ts";
import { BASE_SPECIFICITY, VIEW_SPECIFICITY } from "./src/embedded/styles/specificity.ts";

/** Custom properties that scripts or pages set by their names. The build adds a prefix to all others. */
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

/**
 * Replaces `:root` in the views' styles. A grid that contains the page's widgets is left out, because the
 * widgets would inherit its colours and sizes.
 */
const DESIGN_ROOT = ":scope:not(.holds-page-widgets)";

/**
 * Limits the views' styles to the views, and protects the views from the styles of the page. Both use class
 * names such as `button`.
 *
 * Therefore, all our selectors get a higher specificity than those of any page. Among themselves, they keep
 * their order of specificity. Elements that the page has put into a view keep the styles of the page.
 * Floating elements are only styled inside the view, so they must be drawn there, as `Modal` does.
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
        const styles = adaptViewStyles(code, filename);
        return {
          code: `@scope (.embedded-view) to (.embedded-hosted > *) {\n${styles}\n}\n${repeatForFields(styles, filename)}`,
          map: null,
        };
      },
    },
  };
}

function adaptViewStyles(css: string, filename: string): string {
  const weight = filename.endsWith("/styles/base.css") ? BASE_SPECIFICITY : VIEW_SPECIFICITY;
  const { code } = transform({
    filename,
    code: Buffer.from(css),
    visitor: {
      Selector: raiseSpecificity,
      DashedIdent: (name) => (SHARED_PROPERTIES.has(name) ? name : `--embedded-${name.slice(2)}`),
      // The page can set any root font size, so `rem` is replaced with pixels.
      Length: ({ unit, value }) =>
        unit === "rem" ? { unit: "px", value: value * REM_PX } : { unit, value },
    },
  });
  return code.toString().replaceAll(".weight", weight).replaceAll(":root", DESIGN_ROOT);
}

/** Raises the specificity of a selector. A nested rule already gets it from the rule around it. */
function raiseSpecificity(selector: Selector): Selector {
  if (selector.some(({ type }) => type === "nesting")) return selector;
  const end = selector.findIndex(({ type }) => type === "pseudo-element");
  const weight = { type: "class", name: "weight" } as const;
  return selector.toSpliced(end < 0 ? selector.length : end, 0, weight);
}

const FIELD_TAGS = new Set(["input", "textarea"]);

/**
 * Selectors for the elements of a view, without those that the page has put there. Views may be nested: a
 * widget of the page can be a group of tabs, which contains views again.
 */
const VIEW_ELEMENTS = [0, 1, 2].map((groups) => {
  const around = ".embedded-hosted .embedded-view ".repeat(groups);
  return `${around}*:not(${around}.embedded-hosted *)`;
});

/** Matches the text fields and code editors of a view, except those that the page has put there. */
const FIELD_SELECTOR = `:where(.embedded-view :is(input, textarea, .code-editor)):where(${VIEW_ELEMENTS})`;

/**
 * In Safari 26.0 to 26.3, rules in `@scope` don't apply to elements with a shadow tree, such as text fields
 * and the code editor. Therefore, all rules that may apply to such elements are repeated outside of `@scope`.
 * In other browsers this changes nothing: if two rules have the same specificity, the one in `@scope` wins.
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
  return code
    .toString()
    .replaceAll(".any-field", FIELD_SELECTOR)
    .replaceAll(":scope", ".embedded-view");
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

const VIEWS_ENTRY = "/src/embedded/main.tsx";
/** This file has the same name in all versions, so browsers may cache it for days. */
const LOADER_FILE = "embedded.js";

/**
 * Whether the loader preloads this file, so that the page doesn't need the server for it later. Languages are
 * left out, because a page only needs its own language and gets it at the start.
 */
function isPreloaded({ facadeModuleId, isDynamicEntry }: Rolldown.OutputChunk): boolean {
  return isDynamicEntry && /\/src\/embedded\/(?!text\/)/.test(facadeModuleId ?? "");
}

/** Writes `newest.json`, which names the current files of the views. The loader reads it. */
function writeNewestFiles(): Plugin {
  return {
    name: "orvane-name-newest",
    apply: "build",
    generateBundle: {
      order: "post",
      handler(_, bundle) {
        const files = Object.values(bundle);
        const loader = files.find(({ fileName }) => fileName === LOADER_FILE);
        if (loader?.type !== "chunk" || loader.imports.length > 0) {
          throw new Error("The loader must not import other files");
        }
        const script = files.find(
          (file) => file.type === "chunk" && file.moduleIds.some((id) => id.endsWith(VIEWS_ENTRY)),
        );
        const styles = files.find(({ fileName }) => fileName.endsWith(".css"));
        if (!script || !styles) throw new Error("The views have no script or no styles");
        const parts = files.filter((file) => file.type === "chunk" && isPreloaded(file));
        const newest: NewestFiles = {
          script: script.fileName,
          styles: styles.fileName,
          parts: parts.map(({ fileName }) => fileName),
        };
        this.emitFile({ type: "asset", fileName: "newest.json", source: JSON.stringify(newest) });
      },
    },
  };
}

/** Builds the views that the server's web viewer shows. The files work from any address. */
export default defineConfig({
  base: "./",
  publicDir: false,
  plugins: [react(), scopeStyles(), writeNewestFiles(), licenses()],
  build: {
    outDir: "dist/embedded",
    target: listBuildTargets("views"),
    sourcemap: true,
    // The loader waits for one style sheet with the styles of all views.
    cssCodeSplit: false,
    rolldownOptions: {
      input: { embedded: "src/embedded/loader.ts", views: `.${VIEWS_ENTRY}` },
      output: {
        // Pages load the loader by its name. The names of all other files contain a hash of their content.
        entryFileNames: ({ name }) =>
          name === "embedded" ? LOADER_FILE : "parts/[name]-[hash].js",
        chunkFileNames: "parts/[name]-[hash].js",
        assetFileNames: "parts/[name]-[hash][extname]",
        // Puts the code that all views need into one file.
        codeSplitting: { groups: [{ name: "views", test: (id) => id.endsWith(VIEWS_ENTRY) }] },
      },
    },
  },
});
