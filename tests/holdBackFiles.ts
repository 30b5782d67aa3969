import type { Page } from "playwright";

/** Delays all files that match this pattern until the returned function is called. */
export async function holdBackFiles(page: Page, files: string): Promise<() => void> {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(files, async (route) => {
    await released;
    await route.continue();
  });
  return release;
}
