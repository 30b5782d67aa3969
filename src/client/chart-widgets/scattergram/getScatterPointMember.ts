import {
  type ChartMember,
  getHostCodeAndDrillFields,
  getTappedPoint,
  type TappedPoint,
} from "../chartMembers.ts";
import { readPointDescription } from "./readPointDescription.ts";

/** Returns the member of a tapped point. Its figures come from the server's description of the point. */
export function getScatterPointMember(tapped: TappedPoint): ChartMember {
  const { name = "", description, hostCode } = getTappedPoint(tapped);
  const dataFields = readPointDescription(description, tapped.texts, hostCode);
  return { name, dataFields, ...getHostCodeAndDrillFields(tapped) };
}
