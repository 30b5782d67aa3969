import { type ChartMember, identify, pointAt, type TappedPoint } from "../memberInfo.ts";
import { readDescription } from "./readDescription.ts";

/** A member at the place of its two measures, which its description names. */
export function describeSpot(tapped: TappedPoint): ChartMember {
  const { name = "", description, hostCode } = pointAt(tapped);
  const dataFields = readDescription(description, tapped.texts, hostCode);
  return { name, dataFields, ...identify(tapped) };
}
