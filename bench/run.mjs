// Runs the benchmarks that are named on the command line, or all of them: `npm run bench -- start charts`. A
// benchmark that misses its aim throws an error. The others still run, and all errors are listed at the end.
import { readdirSync, rmSync } from "node:fs";
import { createServer } from "vite";

const all = readdirSync(import.meta.dirname)
  .filter((file) => file.endsWith(".bench.ts"))
  .map((file) => file.replace(".bench.ts", ""))
  .filter((name) => name !== "soak");
// Measures production builds, because that is what users get. The development server would set another mode.
process.env.NODE_ENV = "production";
const selected = process.argv.slice(2);
const cacheDir = `node_modules/.vite/bench-${process.pid}`;
process.on("exit", () => rmSync(cacheDir, { recursive: true, force: true }));
const loader = await createServer({
  appType: "custom",
  cacheDir,
  logLevel: "warn",
  optimizeDeps: { noDiscovery: true },
  server: { middlewareMode: true, hmr: false, watch: null },
});
const print = (line) => process.stdout.write(`${line}\n`);
const missed = [];
for (const name of selected.length > 0 ? selected : all) {
  print(`\n${name}`);
  try {
    const module = await loader.ssrLoadModule(`/bench/${name}.bench.ts`);
    await module.run((line) => print(`  ${line}`));
  } catch (error) {
    missed.push(`${name}: ${error instanceof Error ? error.message : error}`);
    print(`  ${error instanceof Error ? error.stack : error}`);
  }
}
await loader.close();
print(missed.length > 0 ? `\nMissed:\n  ${missed.join("\n  ")}` : "\nAll aims are met.");
process.exit(missed.length > 0 ? 1 : 0);
