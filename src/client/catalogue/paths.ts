/** What to ask to learn what lies in a folder. In its path, the server reads each "+" as a blank. */
export function folderQuestion(path: string) {
  const encoded = path.replaceAll(" ", "+").replace(/[&=#%]/g, encodeURIComponent);
  return { action: "list", path: encoded, shortResponse: true, pathContainsType: true };
}

/** The path as the catalogue writes it: with "+" for each blank. */
export function normalPath(path: string): string {
  return path.replaceAll(" ", "+");
}

/** The name of the folder or dashboard to which a path leads; empty for the root. */
export function lastNameIn(path: string): string {
  return toName(segmentsOf(path).at(-1) ?? "");
}

/** The folders of a path in words. */
export function describePath(path: string): string {
  return segmentsOf(path).map(toName).join(" / ");
}

export function isRoot(path: string): boolean {
  return segmentsOf(path).length === 0;
}

/** The path of something that gets another name where it lies. */
export function renamedPath(path: string, name: string): string {
  const end = path.endsWith("/") ? "/" : "";
  return `/${[...segmentsOf(path).slice(0, -1), normalPath(name)].join("/")}${end}`;
}

/** The folder in which a folder or dashboard lies; the root lies in itself. */
export function parentOf(path: string): string {
  const above = segmentsOf(path).slice(0, -1);
  return above.length === 0 ? "/" : `/${above.join("/")}/`;
}

export interface PathRow {
  readonly name: string;
  readonly path: string;
  /** Names the kind of dashboards, which is no folder that one could open. */
  readonly isType: boolean;
}

/** What a path's first segment, the kind of its dashboards, means to this server. */
interface PathRules {
  /** It is part of the folders' paths. */
  readonly isInPaths: boolean;
  readonly isType: boolean;
}

/** The folders above a folder or dashboard, the topmost first, without the root. */
export function rowsAbove(path: string, { isInPaths, isType }: PathRules): readonly PathRow[] {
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
