import { type ChartMember, identifyMember, pointAt, type TappedPoint } from "../memberInfo.ts";
import { readDescription } from "./readDescription.ts";

/** Describes a member of a scattergram. Its figures come from the server's description of the point. */
export function describeScatterPoint(tapped: TappedPoint): ChartMember {
  const { name = "", description, hostCode } = pointAt(tapped);
  const dataFields = readDescription(description, tapped.texts, hostCode);
  return { name, dataFields, ...identifyMember(tapped) };
}
