import { base64ToBytes } from "../../../shared/core/base64.ts";
import { log } from "../../../shared/core/log.ts";

/**
 * Returns script elements for these addresses, in the same order. Custom views have no origin, and some hosts
 * refuse their requests. Therefore, the client reads the files itself.
 */
export async function inlineScripts(addresses: readonly string[]): Promise<string> {
  const elements = addresses.map(async (address) => {
    const code = await readScript(address);
    if (code === undefined) return `<script src="${address.replaceAll('"', "%22")}"></script>`;
    // Escapes whatever would end the script element.
    return `<script>${code.replace(/<(?=!--|\/?script)/gi, "\\x3c")}</script>`;
  });
  return (await Promise.all(elements)).join("\n");
}

/** Returns undefined if the client can't read the file. The page may still be able to. */
async function readScript(address: string): Promise<string | undefined> {
  // Scripts saved on the device are data URLs, which many hosts' security policies block for `fetch`.
  const [, saved] = /^data:[^,]*;base64,(.*)$/.exec(address) ?? [];
  if (saved !== undefined) return new TextDecoder().decode(base64ToBytes(saved));
  try {
    const response = await fetch(address, { cache: "no-cache" });
    // Some hosts send a page in place of a missing file.
    const isMarkup = response.headers.get("content-type")?.startsWith("text/html");
    if (response.ok && !isMarkup) return await response.text();
  } catch (error) {
    log.debug("A script for custom views can't be read", error);
  }
  return undefined;
}
