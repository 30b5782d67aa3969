import { parseJson } from "../../../shared/core/json.ts";

/** A member in a path: its host code, or an object with its host code and name. */
type PathItem = string | { readonly hostCode?: string; readonly description?: string };

/** The path to a member. It starts with the member on the first level. */
export type MemberPath = readonly PathItem[];

/** Reads a path. With the feature `usesMemberList`, servers send it as JSON text. */
export function decodePath(path: unknown): MemberPath | undefined {
  if (typeof path !== "string") return Array.isArray(path) ? path : undefined;
  return decodePath(parseJson(path));
}

export function isSamePath(one: MemberPath, other: MemberPath): boolean {
  return one.length === other.length && startsWithPath(one, other);
}

export function startsWithPath(path: MemberPath, start: MemberPath): boolean {
  return start.every((item, level) => isSameItem(item, path[level]));
}

/** Returns a text that is the same for equal paths, as a key for maps and sets. */
export function getPathKey(path: MemberPath): string {
  return JSON.stringify(path.map((item) => (typeof item === "string" ? item : [item.hostCode])));
}

/** Returns the index of a path in a list, or -1. The list can contain all formats that `decodePath` reads. */
export function findPathIndex(path: MemberPath, paths: readonly unknown[]): number {
  return paths.findIndex((other) => isSamePath(path, decodePath(other) ?? []));
}

function isSameItem(one: PathItem, other: PathItem | undefined): boolean {
  if (typeof one === "string" || typeof other !== "object") return one === other;
  return one.hostCode === other.hostCode;
}
