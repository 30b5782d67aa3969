import type { SampleDashboard } from "./dashboards/sampleDashboards.ts";

/**
 * Stores folders and dashboards by their paths. A path starts with the type of its dashboards and has "+"
 * instead of spaces, for example `/Published/Sales+Reports/Q1`. The path of a folder ends with "/".
 */
export class Catalogue {
  #folders = new Set(["/"]);
  #dashboards: SampleDashboard[] = [];

  constructor(dashboards: readonly SampleDashboard[]) {
    for (const dashboard of dashboards) this.addDashboard(dashboard);
  }

  get folders(): readonly string[] {
    return [...this.#folders].sort();
  }

  get dashboards(): readonly SampleDashboard[] {
    return this.#dashboards;
  }

  has(path: string): boolean {
    return this.#folders.has(path) || this.#dashboards.some((dashboard) => dashboard.path === path);
  }

  /** Adds a folder, and all folders above it that don't exist yet. */
  addFolder(path: string): void {
    if (this.#folders.has(path)) return;
    this.addFolder(parentFolderOf(path));
    this.#folders.add(path);
  }

  addDashboard(dashboard: SampleDashboard): void {
    this.addFolder(parentFolderOf(dashboard.path));
    this.#dashboards.push(dashboard);
  }

  removeDashboard(id: string | undefined): void {
    this.#dashboards = this.#dashboards.filter((dashboard) => dashboard.id !== id);
  }

  removeFolder(path: string): void {
    this.#folders = new Set(this.folders.filter((folder) => !folder.startsWith(path)));
    this.#dashboards = this.#dashboards.filter((dashboard) => !dashboard.path.startsWith(path));
  }

  renameFolder(path: string, newPath: string): void {
    const move = (old: string) => (old.startsWith(path) ? newPath + old.slice(path.length) : old);
    this.#folders = new Set(this.folders.map(move));
    for (const dashboard of this.#dashboards) dashboard.path = move(dashboard.path);
  }
}

/** Converts "Published/Sales Reports/" to "/Published/Sales+Reports/", for example. */
export function normalizePath(text: string): string {
  const end = text.endsWith("/") ? "/" : "";
  return `/${splitPath(text).join("/")}${end}`.replace(/^\/\/$/, "/").replaceAll(" ", "+");
}

export function parentFolderOf(path: string): string {
  const end = path.endsWith("/") ? path.length - 2 : path.length - 1;
  return path.slice(0, path.lastIndexOf("/", end) + 1);
}

export function nameOf(path: string): string {
  return (splitPath(path).at(-1) ?? "").replaceAll("+", " ");
}

/** Returns the name of the top folder in lower case: "published", "unpublished" or "private". */
export function topFolderOf(path: string): string | undefined {
  return splitPath(path)[0]?.toLowerCase();
}

/** Returns the number of names in the path: 2 for "/Published/Sales+Reports/". */
export function depthOf(path: string): number {
  return splitPath(path).length;
}

function splitPath(path: string): string[] {
  return path.split("/").filter((segment) => segment !== "");
}
