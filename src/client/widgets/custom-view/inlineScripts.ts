import { decodeBytes } from "../../../shared/core/base64.ts";
import { log } from "../../../shared/core/log.ts";

/**
 * The elements of a page that load these scripts, in their order. The page has no origin, and some
 * hosts keep their files to their own: so it is given what the client itself may read.
 */
export async function inlineScripts(addresses: readonly string[]): Promise<string> {
  const elements = addresses.map(async (address) => {
    const code = await readScript(address);
    if (code === undefined) return `<script src="${address.replaceAll('"', "%22")}"></script>`;
    // No text within the code may end the element that holds it.
    return `<script>${code.replace(/<(?=!--|\/?script)/gi, "\\x3c")}</script>`;
  });
  return (await Promise.all(elements)).join("\n");
}

/** Undefined where only the page itself may have it. */
async function readScript(address: string): Promise<string | undefined> {
  // What was saved on the device. Many hosts let no request go to such an address.
  const [, saved] = /^data:[^,]*;base64,(.*)$/.exec(address) ?? [];
  if (saved !== undefined) return new TextDecoder().decode(decodeBytes(saved));
  try {
    const response = await fetch(address, { cache: "no-cache" });
    // Some hosts answer with their page for a file that is missing.
    const isMarkup = response.headers.get("content-type")?.startsWith("text/html");
    if (response.ok && !isMarkup) return await response.text();
  } catch (error) {
    log.debug("A script for custom views can't be read", error);
  }
  return undefined;
}
