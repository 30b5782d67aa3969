import { execFileSync } from "node:child_process";

function onPath(): string | undefined {
  for (const name of ["chromium", "chromium-browser", "google-chrome"]) {
    try {
      return execFileSync("which", [name], { encoding: "utf8", stdio: "pipe" }).trim();
    } catch {
      // The next name may be there.
    }
  }
  return undefined;
}

function install(): string | undefined {
  process.stdout.write("Installing Chromium for the browser tests …\n");
  try {
    execFileSync("apt-get", ["update"], { stdio: "ignore" });
    execFileSync("apt-get", ["install", "-y", "chromium"], { stdio: "ignore" });
  } catch {
    return undefined;
  }
  return onPath();
}

/** The browser that the tests drive: the CHROMIUM setting, one on the PATH, or Debian's package. */
export function findChromium(): string {
  const found = process.env.CHROMIUM || onPath() || install();
  if (found) return found;
  throw new Error(
    "The browser tests need Chromium: install it, or give its path in the CHROMIUM variable.",
  );
}
