import { decodeUri } from "../../shared/core/links.ts";
import type { ItemPath } from "../controls/folders/tree.ts";
import { buildServerAddress, throwRefusal } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";

/** `path` is the image's path in the library. The page can load the image from `address`. */
export type OnSave = (path: string, address: string) => unknown;

/** Reads an image path that the page has stored. It may be encoded. */
export function parseImagePath(stored: string | undefined): ItemPath | undefined {
  return stored ? decodePath(stored).split("/") : undefined;
}

export async function saveSelectedImage(
  selected: ItemPath | undefined,
  onSave: OnSave,
): Promise<void> {
  if (!selected) return;
  const path = selected.join("/");
  // Refuse a name such as "a%20b.png". When the dialog opens again, it would decode this path, and find
  // another image or none.
  if (decodePath(path) !== path) throwRefusal(getResourceText("IMAGE_NAME_UNUSABLE"));
  await onSave(path, `${buildServerAddress("UploadedImages")}/${encodePath(path)}`);
}

/** Returns the path unchanged if it isn't encoded. */
function decodePath(path: string): string {
  return decodeUri(path) ?? path;
}

/**
 * Encodes the path as a single part of an address. This includes characters that would end the address in a
 * style sheet or a text.
 */
function encodePath(path: string): string {
  return encodeURIComponent(path).replace(
    /[!'()]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );
}
