import { base64ToBytes } from "../../../shared/core/base64.ts";
import { log } from "../../../shared/core/log.ts";

/**
 * Loads these scripts, and returns elements that contain their code, in the same order. Custom views have no
 * origin, and some hosts refuse requests from them. Therefore, the client loads the files.
 */
export async function loadScriptElements(addresses: readonly string[]): Promise<string> {
  const elements = addresses.map(async (address) => {
    const code = await readScript(address);
    if (code === undefined) return `<script src="${address.replaceAll('"', "%22")}"></script>`;
    // Escapes text that would end the script element.
    return `<script>${code.replace(/<(?=!--|\/?script)/gi, "\\x3c")}</script>`;
  });
  return (await Promise.all(elements)).join("\n");
}

/** Returns undefined if the client can't load the file. The custom view may still be able to. */
async function readScript(address: string): Promise<string | undefined> {
  // Offline copies of dashboards contain these scripts as data URLs. Many hosts forbid `fetch` for such URLs
  // in their content security policy.
  const [, saved] = /^data:[^,]*;base64,(.*)$/.exec(address) ?? [];
  if (saved !== undefined) return new TextDecoder().decode(base64ToBytes(saved));
  try {
    const response = await fetch(address, { cache: "no-cache" });
    // If the file is missing, some hosts send a web page instead of an error.
    const isMarkup = response.headers.get("content-type")?.startsWith("text/html");
    if (response.ok && !isMarkup) return await response.text();
  } catch (error) {
    log.debug("A script for custom views can't be read", error);
  }
  return undefined;
}
