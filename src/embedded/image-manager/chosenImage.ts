import { decodeUri } from "../../shared/core/links.ts";
import type { ItemPath } from "../controls/folders/tree.ts";
import { addressOf, refuse } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";

/** Gives the page the path of an image in the library, and its full address. */
export type OnSave = (path: string, address: string) => unknown;

/** The path that a page has stored, which may be encoded. */
export function readStoredPath(stored: string | undefined): ItemPath | undefined {
  return stored ? decodePath(stored).split("/") : undefined;
}

export async function saveImage(selected: ItemPath | undefined, onSave: OnSave): Promise<void> {
  if (!selected) return;
  const path = selected.join("/");
  // Whoever reads it later would take it for an encoded one, and find another image or none.
  if (decodePath(path) !== path) refuse(getResourceText("IMAGE_NAME_UNUSABLE"));
  await onSave(path, `${addressOf("UploadedImages")}/${encodePath(path)}`);
}

/** One that can't be decoded never was encoded. */
function decodePath(path: string): string {
  return decodeUri(path) ?? path;
}

/** As one part of an address. These characters would end it in style sheets and texts. */
function encodePath(path: string): string {
  return encodeURIComponent(path).replace(
    /[!'()]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );
}
