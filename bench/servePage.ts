import { rmSync } from "node:fs";
import react from "@vitejs/plugin-react";
import { build, type Plugin, preview } from "vite";

/** Makes a production build of the page in this folder, and serves it until `close` is called. */
export async function servePage(root: string, plugins: readonly Plugin[] = []) {
  const outDir = `${process.cwd()}/node_modules/.cache/page-${process.pid}`;
  const options = { root, configFile: false, logLevel: "warn" } as const;
  await build({
    ...options,
    plugins: [react(), ...plugins],
    build: { outDir, emptyOutDir: true, target: "esnext", chunkSizeWarningLimit: 2000 },
  });
  const server = await preview({ ...options, build: { outDir }, preview: { port: 0 } });
  return {
    address: server.resolvedUrls?.local[0] ?? "",
    close: async () => {
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
  };
}
