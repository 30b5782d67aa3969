import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";
import { bundleScript } from "./bundleScript.ts";

/**
 * Files that the service worker doesn't store. It can't serve frames of custom views, which use `charts.js`.
 */
const UNSTORED_FILES = /\.(?:map|html|md)$|^charts\.js$/;

/** The path of an optional style sheet, with which a company gives the client its own look. */
export const BRANDING_PATH = "resources/css/branding";

/** Builds the service worker. It contains the names of all files that the client loads. */
export function serviceWorker(target: readonly string[]): Plugin {
  let brandingFile = "";
  return {
    name: "orvane-service-worker",
    apply: "build",
    configResolved: ({ publicDir }) => {
      brandingFile = join(publicDir, BRANDING_PATH);
    },
    generateBundle: {
      // Run this after `index.html` has been written.
      order: "post",
      async handler(_, bundle) {
        const page = bundle["index.html"];
        if (page?.type !== "asset") return;
        const files = Object.keys(bundle).filter((name) => !UNSTORED_FILES.test(name));
        const entry = Object.values(bundle).find((file) => file.type === "chunk" && file.isEntry);
        const branding = existsSync(brandingFile) ? [readFileSync(brandingFile)] : [];
        const version = createHash("sha256");
        for (const part of [files.join(), page.source, ...branding]) version.update(part);
        const source = await bundleScript("service-worker/serviceWorker.ts", {
          name: "worker",
          target,
          constants: {
            __VERSION__: version.digest("hex").slice(0, 12),
            __FILES__: files,
            __ENTRY__: entry?.fileName,
            __BRANDING__: branding.map(() => BRANDING_PATH),
          },
        });
        this.emitFile({ type: "asset", fileName: "service-worker.js", source });
      },
    },
  };
}
