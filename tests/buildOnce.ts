import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { build } from "vite";

/**
 * Builds everything for production, as `npm run preview` does: the client, the embedded views and the sample
 * viewer. All tests of a run share this build. Returns its folder.
 */
export async function buildOnce(): Promise<string> {
  const folder = process.env.BUILT_DIR ?? makeOwnFolder();
  const isDone = `${folder}/done`;
  if (claimFolder(folder)) {
    await buildAll(`${folder}/dist`).finally(() => writeFileSync(isDone, ""));
  }
  while (!existsSync(isDone)) await wait(50);
  return `${folder}/dist`;
}

/** For the benchmarks in `bench/`, which run without `BUILT_DIR`. */
function makeOwnFolder(): string {
  const folder = `node_modules/.cache/built-${process.pid}`;
  const remove = () => rmSync(folder, { recursive: true, force: true });
  remove();
  process.on("exit", remove);
  return folder;
}

/** Whether this process is the first to need the build. Only one process can create the folder. */
function claimFolder(folder: string): boolean {
  mkdirSync("node_modules/.cache", { recursive: true });
  try {
    mkdirSync(folder);
    return true;
  } catch {
    return false;
  }
}

async function buildAll(outDir: string): Promise<void> {
  const { NODE_ENV } = process.env;
  // The test runner sets "test", and Vite would then make a build for development.
  process.env.NODE_ENV = "production";
  const buildOptions = (folder: string) => ({
    logLevel: "warn" as const,
    mode: "production",
    build: { outDir: folder, emptyOutDir: true },
  });
  await build(buildOptions(outDir));
  await Promise.all([
    build({ configFile: "embedded.config.ts", ...buildOptions(`${outDir}/embedded`) }),
    build({ configFile: "sample-viewer/vite.config.ts", ...buildOptions(`${outDir}/viewer`) }),
  ]);
  process.env.NODE_ENV = NODE_ENV;
}
