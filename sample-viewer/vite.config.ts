import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { scopeStyles } from "../embedded.config.ts";
import { listBuildTargets } from "../oldestBrowsers.ts";
import { iconSpritePlugin } from "./iconSprite.ts";

/** Adds the script of the embedded views, which is always separate from the page's own scripts. */
function loadEmbeddedViews(): Plugin {
  let isBuilt = false;
  return {
    name: "orvane-load-embedded-views",
    configResolved: ({ command }) => {
      isBuilt = command === "build";
    },
    transformIndexHtml: () => {
      const src = isBuilt ? "/embedded/embedded.js" : "/server/viewer/src/embedded/main.tsx";
      return [{ tag: "script", attrs: { type: "module", src }, injectTo: "body" }];
    },
  };
}

export default defineConfig({
  base: "/server/viewer/",
  publicDir: false,
  plugins: [react(), scopeStyles(), loadEmbeddedViews(), iconSpritePlugin()],
  cacheDir: "node_modules/.vite/sample-viewer",
  optimizeDeps: { entries: ["sample-viewer/main.tsx", "src/embedded/main.tsx"] },
  build: {
    outDir: "dist/viewer",
    target: listBuildTargets("views"),
    rolldownOptions: { input: "sample-viewer/index.html" },
  },
});
