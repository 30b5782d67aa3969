import { decodeUri } from "../../../shared/core/links.ts";
import { readText } from "../../../shared/core/readers.ts";

/** A picture within markup, by its name in the folder of uploaded ones. */
const UPLOADED = /UploadedImages\/([^\s"')<>]+)/gi;
/** What stands before an address. */
const BORDER = /[\s"'(=]/;

export function listUploaded(markup: unknown): string[] {
  return [...(readText(markup) ?? "").matchAll(UPLOADED)].map(
    ([, name = ""]) => decodeUri(name) ?? name,
  );
}

/**
 * Puts pictures into the places of their addresses, however these lead to the server. Each letter is
 * looked at once: markup may also hold a pasted picture of a million letters.
 */
export function embedUploaded(markup: unknown, pictures: ReadonlyMap<string, string>): unknown {
  if (typeof markup !== "string") return markup;
  const parts: string[] = [];
  let end = 0;
  for (const { 0: found, 1: name = "", index } of markup.matchAll(UPLOADED)) {
    const picture = pictures.get(decodeUri(name) ?? name);
    let start = index;
    while (picture && start > end && !BORDER.test(markup.charAt(start - 1))) start -= 1;
    parts.push(markup.slice(end, start), picture ?? found);
    end = index + found.length;
  }
  return parts.join("") + markup.slice(end);
}
