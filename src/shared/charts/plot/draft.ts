import type { ColorScale } from "../colorScale.ts";
import type { AxisOptions, ChartOptions, MemberAxisOptions, ValueAxisOptions } from "../options.ts";
import type { ChartInput } from "../scene.ts";
import { type Font, fontFor, type MeasureText } from "../text.ts";
import { theme } from "../theme.ts";
import type { MemberView } from "./axes/mainAxis.ts";
import { makePointLabels, type PointLabel } from "./labels.ts";
import {
  type FixedMargins,
  fixedMarginsOf,
  headroomOf,
  labelFont,
  type Margins,
  spacingOf,
} from "./margins.ts";
import { readSeries } from "./read.ts";
import type { Series } from "./series.ts";
import { stackSeries } from "./stacks.ts";

export interface PlotInput extends ChartInput {
  readonly view?: MemberView | undefined;
  readonly scale?: ColorScale | undefined;
}

/** Everything that is known about a chart before its axes have positions. */
export interface Draft {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly font: Font;
  readonly mainFont: Font;
  readonly measure: MeasureText;
  readonly locale: string;
  readonly isInverted: boolean;
  readonly mainOptions: MemberAxisOptions;
  readonly isMainVisible: boolean;
  readonly valueOptions: readonly ValueAxisOptions[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
  readonly spacing: Margins;
  readonly fixed: FixedMargins;
  /** The room above the plot for the labels of the highest points, in pixels. */
  readonly headroom: number;
  readonly view: MemberView | undefined;
}

function isShown({ visible }: AxisOptions): boolean {
  return visible !== false && visible !== "partial";
}

export function draftOf(input: PlotInput): Draft {
  const { options, width, height, measure, locale = "en", hidden, view, scale } = input;
  const isInverted = options.chart?.inverted === true;
  const font = fontFor(input, theme.textSize);
  const valueOptions = options.yAxis?.length ? options.yAxis : [{}];
  const mainOptions = options.xAxis?.[0] ?? {};
  const series = stackSeries(readSeries(options, hidden, scale), options);
  const settings = { family: font.family, size: theme.textSize, measure, locale };
  const labels = series.flatMap((one) => makePointLabels(one, valueOptions[one.yAxis], settings));
  const draft = {
    options,
    width,
    height,
    measure,
    locale,
    view,
    font,
    mainFont: labelFont(mainOptions, font),
    isInverted,
    spacing: spacingOf(options, input),
    fixed: fixedMarginsOf(options, input),
    mainOptions,
    isMainVisible: isShown(mainOptions) && series.some(({ visible }) => visible),
    valueOptions,
    series,
    labels,
  };
  return { ...draft, headroom: headroomOf(draft) };
}
