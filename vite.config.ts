import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join, parse } from "node:path";
import react from "@vitejs/plugin-react";
import { type Connect, defaultAllowedOrigins, defineConfig, type Plugin } from "vite";
import { licenses } from "./licenses.ts";
import { listBuildTargets } from "./oldestBrowsers.ts";
import { sampleServerPlugin } from "./sample-server/plugin.ts";
import { sampleViewerPlugin } from "./sample-viewer/plugin.ts";
import { bundleScript } from "./service-worker/bundleScript.ts";
import { BRANDING_PATH, serviceWorker } from "./service-worker/plugin.ts";
import { imitateHomeScreen } from "./tests/homeScreen.ts";

const target = listBuildTargets("client");

/**
 * Puts the styles of packages and of the client into cascade layers. A server's style sheet is outside of
 * them, so it always wins, whatever its selectors are.
 */
function layerStyles(): Plugin {
  return {
    name: "orvane-layer-styles",
    enforce: "pre",
    transform: {
      // Leaves out the style element in the page itself, which sets the order of the layers.
      filter: { id: { include: /\.css$/, exclude: /html-proxy/ } },
      handler: (code, id) => {
        const layer = id.includes("node_modules") ? "packages" : "client";
        return { code: `@layer ${layer} {\n${code}\n}`, map: null };
      },
    },
  };
}

/** Sets `__IS_BRANDED__`: whether the build contains a company's own style sheet. */
function defineIsBranded(): Plugin {
  return {
    name: "orvane-announce-branding",
    config: ({ publicDir }) => ({
      define: { __IS_BRANDED__: existsSync(join(publicDir || "public", BRANDING_PATH)) },
    }),
  };
}

/**
 * Pages load these scripts separately. The first one must also run in browsers that are too old for all other
 * scripts. The second one is the only script of its page.
 */
const PLAIN_SCRIPTS = ["/src/client/prelude.ts", "/src/client/device/signedIn.ts"];

/**
 * Bundles each of these scripts into one file. Its name contains a hash of the content, because browsers may
 * cache it for days.
 */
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

/**
 * Changes how the page loads the files that Vite adds to its head:
 *
 * - The script follows `prelude.ts`. Hosts often send files in this order, and `prelude.ts` makes requests of
 *   its own, which can then run while the much larger script loads.
 * - The style sheet is only preloaded, and `main.tsx` applies it. Until then, the page can show that it is
 *   loading, or an error.
 */
function orderStartFiles(): Plugin {
  return {
    name: "orvane-order-start-files",
    apply: "build",
    transformIndexHtml: {
      order: "post",
      handler: (page) => {
        const [script = ""] = /<script type="module".*<\/script>/.exec(page) ?? [];
        return page
          .replace(script, "")
          .replace("</body>", `${script}$&`)
          .replace('<link rel="stylesheet"', '<link rel="preload" as="style"');
      },
    },
  };
}

/**
 * Provides the chart engine as the classic script `charts.js`, because pages of other origins may not load
 * modules from the client.
 */
function chartsScript(): Plugin {
  let code: Promise<string> | undefined;
  const options = { name: "orvaneCharts", target };
  // The byte order mark sets the encoding of the script, even if the page has another one.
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

/**
 * Shows the client at `home-screen.html` as if the user had opened it from the home screen of an iPhone. This
 * page isn't part of the build.
 */
function homeScreenPage(): Plugin {
  const address = "/home-screen.html";
  const script = `<script>(${imitateHomeScreen})()</script>`;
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
  // The client must work under any path of a host.
  base: "./",
  define: {
    __APP_VERSION__: JSON.stringify(version),
    __APP_BUILD__: JSON.stringify(new Date().toISOString().slice(0, 10)),
  },
  plugins: [
    react(),
    layerStyles(),
    defineIsBranded(),
    bundlePlainScripts(),
    orderStartFiles(),
    chartsScript(),
    homeScreenPage(),
    licenses(),
    serviceWorker(target),
    sampleViewerPlugin(),
    sampleServerPlugin(),
  ],
  // By default, Vite would also scan the project's other pages. Some of their packages are only installed for
  // benchmarks.
  optimizeDeps: { entries: ["index.html"] },
  server: { port },
  preview: {
    port,
    // Pages on other ports may show the views. The sample server identifies their user by a cookie.
    cors: { origin: defaultAllowedOrigins, credentials: true },
  },
  build: {
    target,
    sourcemap: true,
    rolldownOptions: {
      input: { start: "index.html", signedIn: "signed-in.html" },
    },
  },
});
