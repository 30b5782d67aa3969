import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { build, type Plugin } from "vite";

/** The custom views' engine runs in frames that no worker serves. */
const NOT_NEEDED = /\.(?:map|html)$|^charts\.js$/;

/** A style sheet of the build's own, which stands there only for those who want one. */
export const BRANDING = "resources/css/branding";

/** Builds the service worker, which has to know the names of all files that the client loads. */
export function serviceWorker(): Plugin {
  let brandingFile = "";
  return {
    name: "orvane-service-worker",
    apply: "build",
    configResolved: ({ publicDir }) => {
      brandingFile = join(publicDir, BRANDING);
    },
    generateBundle: {
      // After the page itself was written.
      order: "post",
      async handler(_, bundle) {
        const page = bundle["index.html"];
        if (page?.type !== "asset") return;
        const files = Object.keys(bundle).filter((name) => !NOT_NEEDED.test(name));
        const entry = Object.values(bundle).find((file) => file.type === "chunk" && file.isEntry);
        const branding = existsSync(brandingFile) ? [readFileSync(brandingFile)] : [];
        const version = createHash("sha256");
        for (const part of [files.join(), page.source, ...branding]) version.update(part);
        const source = await bundleWorker({
          __VERSION__: version.digest("hex").slice(0, 12),
          __FILES__: files,
          __ENTRY__: entry?.fileName,
          __BRANDING__: branding.map(() => BRANDING),
        });
        this.emitFile({ type: "asset", fileName: "service-worker.js", source });
      },
    },
  };
}

async function bundleWorker(constants: object): Promise<string> {
  const texts = Object.entries(constants).map(([name, value]) => [name, JSON.stringify(value)]);
  const entry = "service-worker/serviceWorker.ts";
  const built = await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    define: Object.fromEntries(texts),
    build: { lib: { entry, name: "worker", formats: ["iife"] }, write: false, target: "es2022" },
  });
  const [output] = [built].flat();
  const chunk = output && "output" in output ? output.output[0] : undefined;
  return chunk?.code ?? "";
}
