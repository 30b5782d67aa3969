import { build } from "vite";

interface Options {
  /** The global that holds what the script exports. */
  readonly name: string;
  readonly target: string | readonly string[];
  /** By the names that the script has for them. */
  readonly constants?: object;
}

/** Makes one plain script of a module and all that it loads. */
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
  const foreign = chunk?.moduleIds.find((id) => id.includes("node_modules"));
  if (foreign) throw new Error(`${entry} has no place for the licence of ${foreign}`);
  return chunk?.code ?? "";
}
