// Runs the measurements named on the command line, or all of them: `npm run bench -- start charts`.
import { readdirSync, rmSync } from "node:fs";
import { createServer } from "vite";

const all = readdirSync(import.meta.dirname)
  .filter((file) => file.endsWith(".bench.ts"))
  .map((file) => file.replace(".bench.ts", ""))
  .filter((name) => name !== "soak");
const asked = process.argv.slice(2);
const cacheDir = `node_modules/.vite/bench-${process.pid}`;
process.on("exit", () => rmSync(cacheDir, { recursive: true, force: true }));
const loader = await createServer({
  appType: "custom",
  cacheDir,
  logLevel: "warn",
  optimizeDeps: { noDiscovery: true },
  server: { middlewareMode: true, hmr: false, watch: null },
});
for (const name of asked.length > 0 ? asked : all) {
  process.stdout.write(`\n${name}\n`);
  const module = await loader.ssrLoadModule(`/bench/${name}.bench.ts`);
  await module.run((line) => process.stdout.write(`  ${line}\n`));
}
await loader.close();
process.exit();
