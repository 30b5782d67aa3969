import { areShallowEqual } from "../../../shared/core/areShallowEqual.ts";
import { normalizeForSearch } from "../../../shared/core/normalizeForSearch.ts";

/** The names of all folders on the way to this one. Empty for the top folder. */
export type FolderPath = readonly string[];

/** The path of a folder, and the name of an item in it. */
export type ItemPath = readonly string[];

export interface TreeNode<Node> {
  readonly name: string;
  /** The path of the folder that contains the node. */
  readonly path: FolderPath;
  /** Undefined for items. Empty folders have an empty list. */
  readonly children?: readonly Node[] | undefined;
}

export function getNodePath({ path, name }: TreeNode<unknown>): ItemPath {
  return [...path, name];
}

export function isSamePath(one: ItemPath, other: ItemPath): boolean {
  return areShallowEqual(one, other);
}

/** Whether the path leads to the folder itself, or to anything inside it. */
export function isInFolder(path: ItemPath, folder: FolderPath): boolean {
  return isSamePath(path.slice(0, folder.length), folder);
}

/**
 * Whether an item or a folder can be moved to this folder. It can't be moved into itself, or to where it
 * already is.
 */
export function canMove(path: ItemPath, destination: FolderPath): boolean {
  return !isInFolder(destination, path) && !isSamePath(path.slice(0, -1), destination);
}

/** Keeps only the first node of each name, because nodes are found by their names. */
export function removeDuplicateNames<Node extends { readonly name: string }>(
  nodes: readonly Node[],
): readonly Node[] {
  const names = new Set<string>();
  return nodes.filter(({ name }) => !names.has(name) && names.add(name));
}

export function findNode<Node extends TreeNode<Node>>(
  tree: Node | undefined,
  path: ItemPath,
): Node | undefined {
  return path.reduce(
    (folder, name) => folder?.children?.find((child) => child.name === name),
    tree,
  );
}

/** Returns all nodes whose name contains the text, except for the top folder. Ignores case. */
export function searchNodes<Node extends TreeNode<Node>>(
  tree: Node,
  text: string,
): readonly Node[] {
  const searchedText = normalizeForSearch(text);
  return (tree.children ?? []).flatMap((node) => [
    ...(normalizeForSearch(node.name).includes(searchedText) ? [node] : []),
    ...searchNodes(node, text),
  ]);
}

/** Returns a tree in which one folder has been replaced. */
export function changeFolder<Node extends TreeNode<Node>>(
  folder: Node,
  path: FolderPath,
  change: (folder: Node) => Node,
): Node {
  const [name, ...rest] = path;
  if (name === undefined) return change(folder);
  return {
    ...folder,
    children: folder.children?.map((child) =>
      child.name === name && child.children ? changeFolder(child, rest, change) : child,
    ),
  };
}

function changeChildren<Node extends TreeNode<Node>>(
  tree: Node,
  path: FolderPath,
  change: (children: readonly Node[]) => readonly Node[],
): Node {
  return changeFolder(tree, path, (folder) => ({
    ...folder,
    children: change(folder.children ?? []),
  }));
}

/** A new folder is added before all others, and a new item before the other items. */
export function addNode<Node extends TreeNode<Node>>(tree: Node, node: Node): Node {
  return changeChildren(tree, node.path, (children) => {
    const others = children.filter(({ name }) => name !== node.name);
    const isAfter = (child: Node) => !child.children;
    const index = node.children ? 0 : others.findIndex(isAfter);
    return others.toSpliced(index < 0 ? others.length : index, 0, node);
  });
}

export function removeNodes<Node extends TreeNode<Node>>(
  tree: Node,
  paths: readonly ItemPath[],
): Node {
  return paths.reduce(
    (left, path) =>
      changeChildren(left, path.slice(0, -1), (children) =>
        children.filter(({ name }) => name !== path.at(-1)),
      ),
    tree,
  );
}

export function moveNode<Node extends TreeNode<Node>>(
  tree: Node,
  path: ItemPath,
  destination: FolderPath,
): Node {
  const node = findNode(tree, path);
  return node ? addNode(removeNodes(tree, [path]), relocate(node, destination)) : tree;
}

function relocate<Node extends TreeNode<Node>>(node: Node, path: FolderPath): Node {
  const children = node.children?.map((child) => relocate(child, [...path, node.name]));
  return { ...node, path, ...(children && { children }) };
}
