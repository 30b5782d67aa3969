import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import react from "@vitejs/plugin-react";
import { build, defaultAllowedOrigins, defineConfig, type Plugin } from "vite";
import { sampleServer } from "./sample-server/plugin.ts";
import { sampleViewer } from "./sample-viewer/plugin.ts";
import { BRANDING, serviceWorker } from "./service-worker/plugin.ts";

/**
 * Puts packages' styles and the client's own into cascade layers, so that a server's style sheet,
 * which stands outside of them, wins whatever its selectors.
 */
function layerStyles(): Plugin {
  return {
    name: "orvane-layer-styles",
    enforce: "pre",
    transform: {
      // The page's own style element says in which order the layers lie.
      filter: { id: { include: /\.css$/, exclude: /html-proxy/ } },
      handler: (code, id) => {
        const layer = id.includes("node_modules") ? "packages" : "client";
        return { code: `@layer ${layer} {\n${code}\n}`, map: null };
      },
    },
  };
}

/** Tells the client of a look that the build brings along. */
function announceBranding(): Plugin {
  let isBranded = false;
  return {
    name: "orvane-announce-branding",
    configResolved: ({ publicDir }) => {
      isBranded = existsSync(join(publicDir, BRANDING));
    },
    transformIndexHtml: () =>
      isBranded ? [{ tag: "script", children: "USE_CUSTOM_THEME = true" }] : [],
  };
}

/** The page shows that it loads before its styles have come, and says so if they never do. */
function loadStylesLast(): Plugin {
  return {
    name: "orvane-load-styles-last",
    apply: "build",
    transformIndexHtml: {
      order: "post",
      handler: (page) => {
        const [link = ""] = /<link rel="stylesheet"[^>]*>/.exec(page) ?? [];
        return page.replace(link, "").replace("</body>", `${link}$&`);
      },
    },
  };
}

/**
 * Serves the chart engine as one plain script too. Pages that run without the client's origin may
 * load no modules from it.
 */
function chartsScript(): Plugin {
  let code: Promise<string> | undefined;
  const bundle = async (): Promise<string> => {
    const lib = {
      entry: "src/shared/charts/Chart.ts",
      name: "orvaneCharts",
      formats: ["iife" as const],
    };
    const options = {
      configFile: false as const,
      publicDir: false as const,
      logLevel: "warn" as const,
    };
    const built = await build({ ...options, build: { lib, write: false, target: "es2022" } });
    const [output] = [built].flat();
    const chunk = output && "output" in output ? output.output[0] : undefined;
    return chunk?.code ?? "";
  };
  return {
    name: "orvane-charts-script",
    configureServer: ({ middlewares }) => {
      middlewares.use("/charts.js", (_, response, next) => {
        code ??= bundle();
        code.then((source) => {
          response.setHeader("content-type", "text/javascript").end(source);
        }, next);
      });
    },
    async generateBundle() {
      this.emitFile({ type: "asset", fileName: "charts.js", source: await bundle() });
    },
  };
}

const port = Number(process.env.PORT ?? 5173);

const { version } = JSON.parse(readFileSync("package.json", "utf8"));

export default defineConfig({
  // The client may lie below any path.
  base: "./",
  define: {
    __APP_VERSION__: JSON.stringify(version),
    __APP_BUILD__: JSON.stringify(new Date().toISOString().slice(0, 10)),
  },
  plugins: [
    react(),
    layerStyles(),
    announceBranding(),
    loadStylesLast(),
    chartsScript(),
    serviceWorker(),
    sampleViewer(),
    sampleServer(),
  ],
  // The other pages of the project load packages that only benchmarks install.
  optimizeDeps: { entries: ["index.html"] },
  server: { port },
  preview: {
    port,
    // Pages on other ports may show the views, whose sample server knows its user by a cookie.
    cors: { origin: defaultAllowedOrigins, credentials: true },
  },
  build: {
    target: "es2022",
    sourcemap: true,
    rolldownOptions: {
      output: {
        // All that the first page needs comes as one file.
        codeSplitting: { groups: [{ name: "start", test: /\/src\/client\/main\.tsx$/ }] },
      },
    },
  },
});
