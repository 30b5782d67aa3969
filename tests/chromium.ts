import { execFileSync, execSync } from "node:child_process";
import { existsSync } from "node:fs";
import { chromium } from "playwright";

/** On Macs and on Windows, Chrome is not on the PATH. */
const CHROME = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  `${process.env.PROGRAMFILES}\\Google\\Chrome\\Application\\chrome.exe`,
];
/** Debian's package, else a browser that Playwright keeps for itself. */
const SOURCES = [
  "apt-get update && apt-get install -y chromium",
  "npx playwright install chromium",
];

function find(): string | undefined {
  for (const name of ["chromium", "chromium-browser", "google-chrome"]) {
    try {
      return execFileSync("which", [name], { encoding: "utf8", stdio: "pipe" }).trim();
    } catch {
      // The next name may be there.
    }
  }
  return [...CHROME, chromium.executablePath()].find(existsSync);
}

function install(): string | undefined {
  process.stdout.write("Installing Chromium for the browser tests …\n");
  for (const command of SOURCES) {
    try {
      execSync(command, { stdio: "ignore" });
      return find();
    } catch {
      // The next one may serve.
    }
  }
  return undefined;
}

/** The browser that the tests drive: the CHROMIUM setting, one that is there, or one that is fetched. */
export function findChromium(): string {
  const found = process.env.CHROMIUM || find() || install();
  if (found) return found;
  throw new Error(
    "The browser tests need Chromium: install it, or give its path in the CHROMIUM variable.",
  );
}
