import { decodeUri } from "../../../shared/core/links.ts";
import { readText } from "../../../shared/core/readers.ts";

/** Finds the names of uploaded images in HTML. */
const UPLOADED_IMAGE = /UploadedImages\/([^\s"')<>]+)/gi;
/** In HTML, the address of an image starts after one of these characters. */
const BEFORE_ADDRESS = /[\s"'(=]/;

export function listUploadedImageNames(markup: unknown): string[] {
  return [...(readText(markup) ?? "").matchAll(UPLOADED_IMAGE)].map(
    ([, name = ""]) => decodeUri(name) ?? name,
  );
}

/**
 * Replaces the addresses of uploaded images with their data URLs. Reads each character only once, because the
 * HTML may contain a pasted image with a million characters.
 */
export function embedUploadedImages(markup: unknown, images: ReadonlyMap<string, string>): unknown {
  if (typeof markup !== "string") return markup;
  const parts: string[] = [];
  let end = 0;
  for (const { 0: found, 1: name = "", index } of markup.matchAll(UPLOADED_IMAGE)) {
    const image = images.get(decodeUri(name) ?? name);
    let start = index;
    while (image && start > end && !BEFORE_ADDRESS.test(markup.charAt(start - 1))) start -= 1;
    parts.push(markup.slice(end, start), image ?? found);
    end = index + found.length;
  }
  return parts.join("") + markup.slice(end);
}
