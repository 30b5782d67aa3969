import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join, parse } from "node:path";
import react from "@vitejs/plugin-react";
import { type Connect, defaultAllowedOrigins, defineConfig, type Plugin } from "vite";
import { licenses } from "./licenses.ts";
import { listTargets } from "./oldestBrowsers.ts";
import { sampleServer } from "./sample-server/plugin.ts";
import { sampleViewer } from "./sample-viewer/plugin.ts";
import { bundleScript } from "./service-worker/bundleScript.ts";
import { BRANDING, serviceWorker } from "./service-worker/plugin.ts";
import { homeScreen } from "./tests/homeScreen.ts";

const target = listTargets("client");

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
  return {
    name: "orvane-announce-branding",
    config: ({ publicDir }) => ({
      define: { __IS_BRANDED__: existsSync(join(publicDir || "public", BRANDING)) },
    }),
  };
}

/** Pages load them apart from all others: one has to run where these can't, one is all that its page has. */
const PLAIN_SCRIPTS = ["/src/client/prelude.ts", "/src/client/device/signedIn.ts"];

/** Names them after their content, as browsers may keep for days what they know by its name. */
function bundlePlainScripts(): Plugin {
  const fileNames = new Map<string, string>();
  return {
    name: "orvane-bundle-plain-scripts",
    apply: "build",
    async buildStart() {
      for (const script of PLAIN_SCRIPTS) {
        const { name } = parse(script);
        const source = await bundleScript(script.slice(1), { name, target: "es2017" });
        const hash = createHash("sha256").update(source).digest("hex").slice(0, 8);
        const fileName = `assets/${name}-${hash}.js`;
        this.emitFile({ type: "asset", fileName, source });
        fileNames.set(script, fileName);
      }
    },
    transformIndexHtml: (page) =>
      PLAIN_SCRIPTS.reduce(
        (found, script) => found.replace(script, `./${fileNames.get(script)}`),
        page,
      ),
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
  const options = { name: "orvaneCharts", target };
  // Its first character names the encoding to pages that are in another one.
  const bundle = async () => `\ufeff${await bundleScript("src/shared/charts/Chart.ts", options)}`;
  return {
    name: "orvane-charts-script",
    hotUpdate: () => {
      code = undefined;
    },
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

/** Shows the client at `home-screen.html` as if it stood on the home screen of an iPhone. Nothing is built for it. */
function homeScreenPage(): Plugin {
  const address = "/home-screen.html";
  const script = `<script>(${homeScreen})()</script>`;
  const serve =
    (readPage: () => Promise<string>): Connect.NextHandleFunction =>
    (_, response, next) => {
      readPage().then((page) => {
        response.setHeader("content-type", "text/html");
        response.end(page.replace("<head>", (head) => head + script));
      }, next);
    };
  return {
    name: "orvane-home-screen-page",
    configureServer: (server) => {
      const readPage = async () =>
        server.transformIndexHtml("/index.html", await readFile("index.html", "utf8"));
      server.middlewares.use(address, serve(readPage));
    },
    configurePreviewServer: ({ middlewares, config }) => {
      const page = join(config.build.outDir, "index.html");
      middlewares.use(
        address,
        serve(() => readFile(page, "utf8")),
      );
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
    bundlePlainScripts(),
    loadStylesLast(),
    chartsScript(),
    homeScreenPage(),
    licenses(),
    serviceWorker(target),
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
    target,
    sourcemap: true,
    rolldownOptions: {
      input: ["index.html", "signed-in.html"],
      output: {
        // All that the first page needs comes as one file.
        codeSplitting: { groups: [{ name: "start", test: /\/src\/client\/main\.tsx$/ }] },
      },
    },
  },
});
