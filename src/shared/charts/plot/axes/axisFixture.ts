import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import type { SeriesReach, ValueAxis } from "./valueAxis.ts";

export function axisOf(
  extremes: Range,
  options: ValueAxisOptions = {},
  rest: Partial<ValueAxis> = {},
): ValueAxis {
  return {
    options,
    visible: true,
    length: 300,
    series: [],
    data: extremes,
    extremes,
    labelExtent: () => 0,
    ...rest,
  };
}

export function lineOf(min: number, max: number, rest: Partial<SeriesReach> = {}): SeriesReach {
  return {
    data: { min, max },
    visible: true,
    isStacked: false,
    isLine: true,
    lineWidth: 2,
    precision: undefined,
    labelAtMin: 0,
    labelAtMax: 0,
    labelsOverflow: false,
    ...rest,
  };
}
