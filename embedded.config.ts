import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";

/**
 * Keeps the views' styles to the views: class names such as `button` also exist on the pages that
 * mount them. What is said of `:root` then holds for the element around each view. What a page has
 * put into a view keeps the styles of that page. Floating layers are styled only inside the view, so
 * they are drawn there, as `Modal` does.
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
      handler: (code) => ({
        code: `@scope (.embedded-view) to (.embedded-hosted > *) {\n${code.replaceAll(":root", ":scope")}\n}`,
        map: null,
      }),
    },
  };
}

/** The views that the server's web viewer mounts, as files that work from any address. */
export default defineConfig({
  base: "./",
  publicDir: false,
  plugins: [react(), scopeStyles()],
  build: {
    outDir: "dist/embedded",
    target: "es2022",
    sourcemap: true,
    cssCodeSplit: false,
    rolldownOptions: {
      input: "src/embedded/main.tsx",
      output: {
        entryFileNames: "embedded.js",
        chunkFileNames: "parts/[name]-[hash].js",
        // The styles of all views are one file, which the page loads.
        assetFileNames: ({ names }) =>
          names.includes("style.css") ? "embedded.css" : "parts/[name][extname]",
      },
    },
  },
});
