import type { MemberAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { toRadians } from "../../shapes.ts";
import type { Font, MeasureText } from "../../text.ts";
import type { Series } from "../series.ts";
import type { Group } from "./categories.ts";
import type { MemberWindow, ScrollTarget } from "./memberWindow.ts";

/** Which members to show: a stretch that the user scrolled to, or whatever holds a member. */
export type MemberView = ScrolledStretch | ScrollTarget;

interface ScrolledStretch extends Range {
  /** The members that the value axes fit: they stay as they are while the user scrolls. */
  readonly fitted?: Range;
  /** Whether the labels of columns stand in these, where they stay as well. */
  readonly areInside?: boolean;
}

/** The axis that members, dates or numbers run along, with what its layout depends on. */
export interface MainAxisInput {
  readonly options: MemberAxisOptions;
  readonly series: readonly Series[];
  /** Pixels. */
  readonly length: number;
  readonly chartWidth: number;
  /** Pixels between the plot and the chart's edge, where outer labels may reach. */
  readonly before: number;
  readonly after: number;
  readonly isVertical: boolean;
  readonly font: Font;
  readonly measure: MeasureText;
  readonly locale: string;
  readonly view: MemberView | undefined;
}

export interface MainLabel {
  /** Pixels along the axis: the middle of the label. */
  readonly position: number;
  readonly value: number;
  readonly lines: readonly string[];
  readonly row: number;
  readonly isStrong: boolean;
  readonly width: number;
  /** Degrees, of a label that hangs from its tick with its end. */
  readonly rotation: number;
}

export interface GroupLevel {
  readonly groups: readonly Group[];
  /** Pixels that the level reaches out beyond the one before. */
  readonly depth: number;
}

export interface MainAxis {
  /** Its labels are names of members, not dates or numbers. */
  readonly isOfMembers: boolean;
  /** The values at both ends of the plot. */
  readonly range: Range;
  /** How much of the axis one point may take. */
  readonly pointRange: number;
  readonly labels: readonly MainLabel[];
  /** Pixels that the labels next to the plot reach out from it. */
  readonly depth: number;
  /** Groups of members, from the level next to them outwards. */
  readonly levels: readonly GroupLevel[];
  /** What shows of how many members, where not all of them fit. */
  readonly window?: MemberWindow & { readonly count: number };
}

/** Pixels from the start of the axis to a value. */
export function toPixels(value: number, { min, max }: Range, length: number): number {
  return ((value - min) / (max - min || 1)) * length;
}

/** Labels at the ends of the axis may reach beyond it, not beyond the chart. */
export function keepInside(
  position: number,
  size: number,
  { length, before, after }: MainAxisInput,
): number {
  return Math.max(Math.min(position, length + after - size / 2), size / 2 - before);
}

/** How long a turned label may be that hangs from this place and leans towards the chart's edge. */
export function roomToLean(
  position: number,
  rotation: number,
  { length, before, after }: MainAxisInput,
): number {
  const across = Math.cos(toRadians(rotation));
  return (rotation < 0 ? position + before : length + after - position) / Math.abs(across);
}
