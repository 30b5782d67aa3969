import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Plugin } from "vite";

/** Finds the folder of the package in the path of a file. */
const PACKAGE_FOLDER = /^\0?(.*node_modules\/(?:@[^/]+\/)?[^/]+)\//;

/**
 * Writes the licences of all packages in the build to `licenses.md`, because the licences must be passed on
 * with the code.
 */
export function licenses(): Plugin {
  return {
    name: "orvane-licenses",
    apply: "build",
    generateBundle(_, bundle) {
      const sources = Object.values(bundle).flatMap((file) =>
        file.type === "chunk" ? file.moduleIds : file.originalFileNames,
      );
      const folders = sources.flatMap((source) => PACKAGE_FOLDER.exec(source)?.[1] ?? []);
      const packages = new Set(folders.map((folder) => resolve(folder)));
      const source = [...packages].toSorted().map(describePackage).join("\n\n");
      this.emitFile({ type: "asset", fileName: "licenses.md", source });
    },
  };
}

function describePackage(folder: string): string {
  const { name, version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  const file = readdirSync(folder).find((each) => /licen[cs]e/i.test(each));
  if (!file) throw new Error(`The package ${name} contains no licence`);
  return `## ${name} ${version}\n\n${readFileSync(join(folder, file), "utf8").trim()}`;
}
