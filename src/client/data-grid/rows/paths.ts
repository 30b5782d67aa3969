import { parseJson } from "../../../shared/core/json.ts";

/** One step of a path: a host code, or an object that holds it beside the member's name. */
type PathItem = string | { readonly hostCode?: string; readonly description?: string };

/** A member and those above it, the first level first. */
export type MemberPath = readonly PathItem[];

/** With the feature `usesMemberList`, servers write a path as JSON text. */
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

/** The same text for the same path: to look up one of many. */
export function keyOfPath(path: MemberPath): string {
  return JSON.stringify(path.map((item) => (typeof item === "string" ? item : [item.hostCode])));
}

/** Where a path stands among others, whatever form they have; -1 if it does not. */
export function findPathIndex(path: MemberPath, paths: readonly unknown[]): number {
  return paths.findIndex((other) => isSamePath(path, decodePath(other) ?? []));
}

function isSameItem(one: PathItem, other: PathItem | undefined): boolean {
  if (typeof one === "string" || typeof other !== "object") return one === other;
  return one.hostCode === other.hostCode;
}
