import type { Member } from "../../company/dimensions.ts";
import { parseJson, toFields, toList } from "../json.ts";
import type { WidgetView } from "../WidgetView.ts";

/** With `usesMemberList`, clients expect each path as JSON text. */
export function formatMemberPath({ features }: WidgetView, path: readonly Member[]): unknown {
  const items = path.map(({ hostCode, name }) => ({ hostCode, description: name }));
  return features.usesMemberList ? JSON.stringify(items) : items;
}

/** Returns the paths of the expanded rows, as members of the widget's levels. */
export function readExpandedPaths({ parameter, drill }: WidgetView): Member[][] {
  const sentPaths = toList(parameter.expandedMembers ?? parameter.expandedHostCodes);
  const expanded = sentPaths.flatMap((value) => {
    const codes = toList(typeof value === "string" ? parseJson(value) : value).map(readHostCode);
    const path = codes.flatMap((code, level) => {
      const member = drill.levels[level]?.members.find(({ hostCode }) => hostCode === code);
      return member ? [member] : [];
    });
    const hasChildren = path.length > 0 && path.length < drill.levels.length;
    return hasChildren && path.length === codes.length ? [path] : [];
  });
  const [by, ...below] = drill.levels;
  if (!by || below.length === 0 || !drill.expanded.includes(by)) return expanded;
  return expanded.length === 0 ? by.members.map((member) => [member]) : expanded;
}

function readHostCode(item: unknown): unknown {
  return typeof item === "string" ? item : toFields(item).hostCode;
}

/** Compares by identity, because each member is the same object everywhere. */
export function isSamePath(one: readonly Member[], other: readonly Member[]): boolean {
  return one.length === other.length && one.every((member, level) => member === other[level]);
}
