import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";

/** Installs a library to compare with, if it is missing. The client itself doesn't need these libraries. */
export function installPackage(name: string): void {
  if (existsSync(`${import.meta.dirname}/node_modules/${name}`)) return;
  const parameters = ["install", "--no-package-lock", "--no-audit", "--no-fund"];
  execFileSync("npm", parameters, { cwd: import.meta.dirname, stdio: "ignore" });
}
