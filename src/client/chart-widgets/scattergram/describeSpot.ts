import { type ChartMember, identify, pointAt, type TappedPoint } from "../memberInfo.ts";
import { readDescription } from "./readDescription.ts";

/** A member at the place of its two measures, which its description names. */
export function describeSpot(tapped: TappedPoint): ChartMember {
  const { name = "", description } = pointAt(tapped);
  return { name, dataFields: readDescription(description, tapped.texts), ...identify(tapped) };
}
