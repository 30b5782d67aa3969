/**
 * Returns the fields of a request for the contents of a folder. The server reads each "+" in the path as a
 * space.
 */
export function folderRequestFields(path: string) {
  const encoded = path.replaceAll(" ", "+").replace(/[&=#%]/g, encodeURIComponent);
  return { action: "list", path: encoded, shortResponse: true, pathContainsType: true };
}

/** Returns the path as the server writes it, with "+" instead of spaces. */
export function normalizePath(path: string): string {
  return path.replaceAll(" ", "+");
}

/** Returns "Sales Q1" for "/Published/Sales+Q1/". Empty for the root. */
export function lastNameIn(path: string): string {
  return toName(segmentsOf(path).at(-1) ?? "");
}

/** Returns the path as a text for the user, such as "Published / Sales Reports". */
export function describePath(path: string): string {
  return segmentsOf(path).map(toName).join(" / ");
}

export function isRoot(path: string): boolean {
  return segmentsOf(path).length === 0;
}

/** Changes the last name in a path, for example from "/Published/Sales/" to "/Published/Returns/". */
export function renamedPath(path: string, name: string): string {
  const end = path.endsWith("/") ? "/" : "";
  return `/${[...segmentsOf(path).slice(0, -1), normalizePath(name)].join("/")}${end}`;
}

/** Returns "/Published/" for "/Published/Sales/". For the root, returns the root itself. */
export function parentOf(path: string): string {
  const above = segmentsOf(path).slice(0, -1);
  return above.length === 0 ? "/" : `/${above.join("/")}/`;
}

export interface PathRow {
  readonly name: string;
  readonly path: string;
  /** Whether this is a type of dashboards, such as "Published". The user can't open it like a folder. */
  readonly isType: boolean;
}

/** How the server uses the type of dashboards, such as "Published", in paths. */
interface PathRules {
  /** The path of a folder starts with the type. */
  readonly isInPaths: boolean;
  readonly isType: boolean;
}

/** Returns the folders above a folder or dashboard, starting from the top. The root is left out. */
export function listParentFolders(
  path: string,
  { isInPaths, isType }: PathRules,
): readonly PathRow[] {
  const above = segmentsOf(path).slice(0, -1);
  return above.map((segment, index) => {
    const within = above.slice(isInPaths ? 0 : 1, index + 1);
    return {
      name: toName(segment),
      path: within.length === 0 ? "/" : `/${within.join("/")}/`,
      isType: isType && index === 0,
    };
  });
}

function toName(segment: string): string {
  return segment.replaceAll("+", " ");
}

function segmentsOf(path: string): string[] {
  return path.split("/").filter((segment) => segment !== "");
}
