import { build } from "vite";

interface Options {
  /** The name of the global variable that holds the exports of the script. */
  readonly name: string;
  readonly target: string | readonly string[];
  /** Values that replace these names in the script. */
  readonly constants?: object;
}

/** Bundles a module and everything it imports into one classic script. */
export async function bundleScript(entry: string, options: Options): Promise<string> {
  const { name, target, constants = {} } = options;
  const define = Object.entries(constants).map(([key, value]) => [key, JSON.stringify(value)]);
  const built = await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    define: Object.fromEntries(define),
    build: { lib: { entry, name, formats: ["iife"] }, write: false, target: [target].flat() },
  });
  const [output] = [built].flat();
  const chunk = output && "output" in output ? output.output[0] : undefined;
  const packageFile = chunk?.moduleIds.find((id) => id.includes("node_modules"));
  if (packageFile)
    throw new Error(
      `${entry} must not import ${packageFile}, because its licence would be missing`,
    );
  return chunk?.code ?? "";
}
