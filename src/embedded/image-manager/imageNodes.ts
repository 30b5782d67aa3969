import { toList, toObject } from "../../shared/core/json.ts";
import { readList, readNumber, readText, readTextOrNumber } from "../../shared/core/readers.ts";
import {
  type FolderPath,
  getNodePath,
  removeDuplicateNames,
  type TreeNode,
} from "../controls/folders/tree.ts";

/** An image or a folder of the library. */
export interface ImageNode extends TreeNode<ImageNode> {
  /** Relative to the page. */
  readonly thumbnailUrl?: string | undefined;
  /** In bytes. */
  readonly size?: number | undefined;
  readonly width?: number | undefined;
  readonly height?: number | undefined;
}

const readNames = readList(readTextOrNumber);

/** Reads a single image or folder from an answer, for example a new one. */
export function readImageNode(data: unknown): ImageNode {
  return readImageNodeInFolder(readNames(toObject(data).path) ?? [], data);
}

function readImageNodeInFolder(folder: FolderPath, data: unknown): ImageNode {
  const { children, thumbnailUrl, ...fields } = toObject(data);
  const name = readTextOrNumber(fields.name) ?? "";
  if (Array.isArray(children)) {
    return { name, path: folder, children: readChildren([...folder, name], children) };
  }
  const file = readText(thumbnailUrl) ?? getNodePath({ name, path: folder }).join("/");
  return {
    name,
    path: folder,
    size: readNumber(fields.size),
    thumbnailUrl: imageAddressOf(
      file,
      readTextOrNumber(fields.version) ?? readTextOrNumber(fields.size),
    ),
    width: readNumber(fields.width),
    height: readNumber(fields.height),
  };
}

/** Reads the whole library. The name of the top folder is not a part of any path. */
export function readImageTree(data: unknown): ImageNode {
  const { children } = toObject(data);
  return { ...EMPTY_TREE, children: readChildren([], toList(children)) };
}

export const EMPTY_TREE: ImageNode = { name: "Images", path: [], children: [] };

function readChildren(path: FolderPath, children: readonly unknown[]): readonly ImageNode[] {
  const nodes = children.map((child) => readImageNodeInFolder(path, child));
  return removeDuplicateNames(nodes.filter(({ name }) => name !== ""));
}

/**
 * Returns the address of a file in the library, relative to the page. Without the version, browsers could
 * show an earlier image with the same name.
 */
export function imageAddressOf(file: string, version?: string): string {
  const address = `./UploadedImages/${file.split("/").map(encodeURIComponent).join("/")}`;
  return version ? `${address}?version=${encodeURIComponent(version)}` : address;
}

const KB_IN_MB = 1000;

/** For example, "1200 x 900, 214 kB". Unknown values are left out. */
export function formatImageSize({
  size,
  width,
  height,
}: Omit<ImageNode, keyof TreeNode<never>>): string {
  const pixels = width && height && `${width} x ${height}`;
  return [pixels, size !== undefined && formatBytes(size)].filter(Boolean).join(", ");
}

function formatBytes(bytes: number): string {
  const kB = Math.ceil(bytes / 1000);
  return kB < KB_IN_MB ? `${kB} kB` : `${(kB / KB_IN_MB).toFixed(1)} MB`;
}
