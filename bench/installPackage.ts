import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";

/** What ours is measured against is no part of the client: it is fetched when it is first needed. */
export function installPackage(name: string): void {
  if (existsSync(`${import.meta.dirname}/node_modules/${name}`)) return;
  const parameters = ["install", "--no-package-lock", "--no-audit", "--no-fund"];
  execFileSync("npm", parameters, { cwd: import.meta.dirname, stdio: "ignore" });
}
