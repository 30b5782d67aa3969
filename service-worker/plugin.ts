import { createHash } from "node:crypto";
import { build, type Plugin } from "vite";

/** The custom views' engine runs in frames that no worker serves. */
const NOT_NEEDED = /\.(?:map|html)$|^charts\.js$/;

/** Builds the service worker, which has to know the names of all files that the client loads. */
export function serviceWorker(): Plugin {
  return {
    name: "orvane-service-worker",
    apply: "build",
    generateBundle: {
      // After the page itself was written.
      order: "post",
      async handler(_, bundle) {
        const page = bundle["index.html"];
        if (page?.type !== "asset") return;
        const files = Object.keys(bundle).filter((name) => !NOT_NEEDED.test(name));
        const entry = Object.values(bundle).find((file) => file.type === "chunk" && file.isEntry);
        const version = createHash("sha256").update(files.join()).update(page.source).digest("hex");
        const source = await bundleWorker({
          __VERSION__: version.slice(0, 12),
          __FILES__: files,
          __ENTRY__: entry?.fileName,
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
