import { fold } from "../../../shared/core/fold.ts";
import { isSameList } from "../../../shared/core/isSameList.ts";

/** The names of the folders down to one; none for the top folder. */
export type FolderPath = readonly string[];

/** A folder's path, and the name of something in it. */
export type ItemPath = readonly string[];

export interface TreeNode<Node> {
  readonly name: string;
  /** Of the folder that holds it. */
  readonly path: FolderPath;
  /** Folders alone have them, if only an empty list. */
  readonly children?: readonly Node[] | undefined;
}

export function pathTo({ path, name }: TreeNode<unknown>): ItemPath {
  return [...path, name];
}

export function isSamePath(one: ItemPath, other: ItemPath): boolean {
  return isSameList(one, other);
}

/** The folder itself, and all that lies in it or further down. */
export function isWithin(path: ItemPath, folder: FolderPath): boolean {
  return isSamePath(path.slice(0, folder.length), folder);
}

/** Not into itself, nor to where it lies. */
export function canMove(path: ItemPath, destination: FolderPath): boolean {
  return !isWithin(destination, path) && !isSamePath(path.slice(0, -1), destination);
}

/** A name leads to one node of a folder, so of several that bear it only the first one counts. */
export function keepFirstNamed<Node extends { readonly name: string }>(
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

/** All but the top folder itself, whatever the letter case. */
export function searchNodes<Node extends TreeNode<Node>>(
  tree: Node,
  text: string,
): readonly Node[] {
  const wanted = fold(text);
  return (tree.children ?? []).flatMap((node) => [
    ...(fold(node.name).includes(wanted) ? [node] : []),
    ...searchNodes(node, text),
  ]);
}

/** The same tree with another folder in the place of one. */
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

function changeContent<Node extends TreeNode<Node>>(
  tree: Node,
  path: FolderPath,
  change: (children: readonly Node[]) => readonly Node[],
): Node {
  return changeFolder(tree, path, (folder) => ({
    ...folder,
    children: change(folder.children ?? []),
  }));
}

/** A new folder stands before all others, a new item before the other items. */
export function addNode<Node extends TreeNode<Node>>(tree: Node, node: Node): Node {
  return changeContent(tree, node.path, (children) => {
    const others = children.filter(({ name }) => name !== node.name);
    const isAfter = (child: Node) => !child.children;
    const place = node.children ? 0 : others.findIndex(isAfter);
    return others.toSpliced(place < 0 ? others.length : place, 0, node);
  });
}

export function removeNodes<Node extends TreeNode<Node>>(
  tree: Node,
  paths: readonly ItemPath[],
): Node {
  return paths.reduce(
    (left, path) =>
      changeContent(left, path.slice(0, -1), (children) =>
        children.filter(({ name }) => name !== path.at(-1)),
      ),
    tree,
  );
}

/** Puts it into another folder, with all that is below it. */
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
