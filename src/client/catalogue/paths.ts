import type { RequestFields } from "../connection/Connection.ts";

/**
 * Returns the fields of a request for the contents of a folder. Spaces are sent as "+", which the server
 * reads as spaces.
 */
export function folderRequestFields(path: string): RequestFields {
  const encoded = path.replaceAll(" ", "+").replace(/[&=#%]/g, encodeURIComponent);
  return { action: "list", path: encoded, shortResponse: true, pathContainsType: true };
}

/** Returns the path as the server writes it, with "+" instead of spaces. */
export function encodeSpacesInPath(path: string): string {
  return path.replaceAll(" ", "+");
}

/** Returns "Sales Q1" for "/Published/Sales+Q1/". Empty for the root. */
export function nameFromPath(path: string): string {
  return decodeSegment(splitPath(path).at(-1) ?? "");
}

/** Returns the path as a text for the user, such as "Published / Sales Reports". */
export function formatPath(path: string): string {
  return splitPath(path).map(decodeSegment).join(" / ");
}

export function isRoot(path: string): boolean {
  return splitPath(path).length === 0;
}

/** Replaces the last name in a path, for example "Sales" in "/Published/Sales/". */
export function replaceNameInPath(path: string, name: string): string {
  const end = path.endsWith("/") ? "/" : "";
  return `/${[...splitPath(path).slice(0, -1), encodeSpacesInPath(name)].join("/")}${end}`;
}

/**
 * Returns "/Published/" for "/Published/Sales/". The root has no parent, so for the root, returns the root.
 */
export function parentPathOf(path: string): string {
  const above = splitPath(path).slice(0, -1);
  return above.length === 0 ? "/" : `/${above.join("/")}/`;
}

export interface ParentFolder {
  readonly name: string;
  readonly path: string;
  /**
   * Whether this is a type of dashboards, such as "Published", and not a real folder. The user can't open it.
   */
  readonly isDashboardType: boolean;
}

/** Which paths contain the type of dashboards, such as "Published". This depends on the server. */
interface PathRules {
  /** Whether the paths of folders start with the type. */
  readonly isTypeInFolderPaths: boolean;
  readonly isTypeInPath: boolean;
}

/** Returns the folders above a folder or dashboard, from the top down. The root is left out. */
export function listParentFolders(
  path: string,
  { isTypeInFolderPaths, isTypeInPath }: PathRules,
): readonly ParentFolder[] {
  const parentSegments = splitPath(path).slice(0, -1);
  return parentSegments.map((segment, index) => {
    const folderSegments = parentSegments.slice(isTypeInFolderPaths ? 0 : 1, index + 1);
    return {
      name: decodeSegment(segment),
      path: folderSegments.length === 0 ? "/" : `/${folderSegments.join("/")}/`,
      isDashboardType: isTypeInPath && index === 0,
    };
  });
}

function decodeSegment(segment: string): string {
  return segment.replaceAll("+", " ");
}

function splitPath(path: string): string[] {
  return path.split("/").filter((segment) => segment !== "");
}
