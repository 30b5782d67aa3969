import { toList, toObject } from "../../shared/core/json.ts";
import { readAmount, readList, readText, readWord } from "../../shared/core/readers.ts";
import {
  type FolderPath,
  keepFirstNamed,
  pathTo,
  type TreeNode,
} from "../controls/folders/tree.ts";

/** An image of the library, or a folder of it. */
export interface ImageNode extends TreeNode<ImageNode> {
  /** An address, as seen from the page. */
  readonly thumbnailUrl?: string | undefined;
  /** In bytes. */
  readonly size?: number | undefined;
  readonly width?: number | undefined;
  readonly height?: number | undefined;
}

const readNames = readList(readWord);

/** What a server tells of a node by itself, such as one that is new. */
export function readNode(given: unknown): ImageNode {
  return readNodeIn(readNames(toObject(given).path) ?? [], given);
}

/** Where a node lies follows from the folders above it. */
function readNodeIn(path: FolderPath, given: unknown): ImageNode {
  const { children, thumbnailUrl, ...fields } = toObject(given);
  const name = readWord(fields.name) ?? "";
  if (Array.isArray(children)) {
    return { name, path, children: readChildren([...path, name], children) };
  }
  const file = readText(thumbnailUrl) ?? pathTo({ name, path }).join("/");
  return {
    name,
    path,
    size: readAmount(fields.size),
    thumbnailUrl: toPageAddress(file, readWord(fields.version) ?? readWord(fields.size)),
    width: readAmount(fields.width),
    height: readAmount(fields.height),
  };
}

/** The library as a whole. Its own name is no part of any path. */
export function readTree(given: unknown): ImageNode {
  const { children } = toObject(given);
  return { ...EMPTY_TREE, children: readChildren([], toList(children)) };
}

export const EMPTY_TREE: ImageNode = { name: "Images", path: [], children: [] };

function readChildren(path: FolderPath, given: readonly unknown[]): readonly ImageNode[] {
  const nodes = given.map((child) => readNodeIn(path, child));
  return keepFirstNamed(nodes.filter(({ name }) => name !== ""));
}

/**
 * Of a file of the library, whatever its name holds. For the same address, browsers would go on showing
 * an earlier image of this name, so it says which one this is.
 */
export function toPageAddress(file: string, version?: string): string {
  const address = `./UploadedImages/${file.split("/").map(encodeURIComponent).join("/")}`;
  return version ? `${address}?version=${encodeURIComponent(version)}` : address;
}

const KB_IN_MB = 1000;

/** As far as it is known: "1200 x 900, 214 kB". */
export function describeSize({ size, width, height }: Omit<ImageNode, keyof TreeNode<never>>) {
  const pixels = width && height && `${width} x ${height}`;
  return [pixels, size !== undefined && describeWeight(size)].filter(Boolean).join(", ");
}

function describeWeight(bytes: number): string {
  const kB = Math.ceil(bytes / 1000);
  return kB < KB_IN_MB ? `${kB} kB` : `${(kB / KB_IN_MB).toFixed(1)} MB`;
}
