import type { Texts } from "../../../shared/text/texts.ts";
import type { MemberField } from "../../widgets/TappedMember.ts";

function hasValue(line: string): boolean {
  return line.includes(":");
}

function readField(line: string): MemberField {
  const end = line.indexOf(":");
  return { fieldName: line.slice(0, Math.max(end, 0)), fieldValue: line.slice(end + 1).trim() };
}

/**
 * Reads the server's description of a point, such as "S-1<br>Bremen<br>Store<br>Sales: 5". It contains a host
 * code, a member and its dimension, and figures. Only figures have a colon. Any of the lines may be missing.
 */
export function readPointDescription(
  description: string | undefined,
  texts: Texts,
  knownHostCode?: string,
): MemberField[] {
  const lines = description ? description.split(/<br\s*\/?>/i) : [];
  const [first] = lines;
  // A host code may contain a colon, and then looks like a figure. If the host code is known, compare the
  // first line with it.
  const isCode = first !== undefined && (first === knownHostCode || !hasValue(first));
  const hostCode = isCode ? lines.shift() : undefined;
  const [member, dimension] = lines;
  const hasMember = member !== undefined && dimension !== undefined && !hasValue(dimension);
  if (hasMember) lines.splice(0, 2);
  return [
    ...(hostCode ? [{ fieldName: texts.INTERNAL_ID, fieldValue: hostCode }] : []),
    ...(hasMember ? [{ fieldName: texts.IDS_DESCRIPTION, fieldValue: member }] : []),
    ...lines.map(readField),
  ];
}
