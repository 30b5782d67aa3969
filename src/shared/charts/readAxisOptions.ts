import {
  type Reader,
  type ReadersOf,
  readAmount,
  readEither,
  readFlag,
  readInPlaces,
  readList,
  readMap,
  readOneOf,
  readText,
  readWithin,
  readWord,
} from "../core/readers.ts";
import type {
  AxisLabelOptions,
  AxisOptions,
  CategoryGroup,
  MemberAxisOptions,
  MemberPathStep,
  Period,
  PlotBand,
  PlotLabelOptions,
  PlotLine,
  ValueAxisOptions,
} from "./options.ts";
import {
  readAlign,
  readAmounts,
  readPixels,
  readPlainColor,
  readStyle,
  readTitle,
  readVerticalAlign,
} from "./readOptions.ts";

export const plotLabelReaders: ReadersOf<PlotLabelOptions> = {
  text: readWord,
  align: readAlign,
  verticalAlign: readVerticalAlign,
  x: readAmount,
  y: readAmount,
  rotation: readAmount,
  style: readStyle,
  isChartInvertedOnLabelSave: readFlag,
};

function markingReaders(readLabel: Reader<PlotLabelOptions>) {
  return { id: readWord, color: readPlainColor, zIndex: readAmount, label: readLabel };
}

/** An interval of 0 counts as missing. */
const readInterval: Reader<number> = (given) => {
  const interval = readAmount(given) ?? 0;
  return interval > 0 ? interval : undefined;
};

/**
 * Returns readers for the options of any axis. `readLabel` reads the labels of plot lines and bands, which
 * may have more fields than the engine uses.
 */
function axisReaders(readLabel: Reader<PlotLabelOptions>): ReadersOf<AxisOptions> {
  const marking = markingReaders(readLabel);
  return {
    visible: readEither(readFlag, readOneOf("partial")),
    opposite: readFlag,
    reversed: readFlag,
    title: readTitle,
    labels: readWithin<AxisLabelOptions>({
      enabled: readFlag,
      format: readText,
      align: readAlign,
      rotation: readAmount,
      y: readPixels,
      style: readStyle,
    }),
    lineWidth: readPixels,
    lineColor: readPlainColor,
    tickWidth: readPixels,
    tickLength: readPixels,
    tickColor: readPlainColor,
    gridLineWidth: readPixels,
    gridLineColor: readPlainColor,
    min: readAmount,
    max: readAmount,
    softMin: readAmount,
    softMax: readAmount,
    tickInterval: readInterval,
    tickPixelInterval: readAmount,
    tickPositions: readAmounts,
    plotLines: readList(
      readWithin<PlotLine>(
        {
          ...marking,
          value: readAmount,
          width: readPixels,
          dashStyle: readText,
          originLine: readFlag,
        },
        "value",
      ),
    ),
    plotBands: readList(
      readWithin<PlotBand>(
        { ...marking, from: readAmount, to: readAmount, isTappable: readFlag },
        "from",
        "to",
      ),
    ),
  };
}

/** An unreadable name becomes an empty text. If it were left out, the other members would move. */
const readNames = readInPlaces(readWord, "");

const readGroup: Reader<CategoryGroup> = readWithin<CategoryGroup>({
  name: readWord,
  categories: (given) => readInPlaces<string | CategoryGroup, string>(readCategory, "")(given),
});
const readCategory = readEither(readWord, readGroup);

const readSteps = readList(
  readEither(
    readText,
    readWithin<Exclude<MemberPathStep, string>>({ hostCode: readWord, description: readWord }),
  ),
);

export function memberAxisReaders(
  readLabel: Reader<PlotLabelOptions>,
): ReadersOf<MemberAxisOptions> {
  return {
    ...axisReaders(readLabel),
    type: readText,
    categories: readNames,
    groupedCategories: readGroup,
    selectedMember: readWithin<NonNullable<MemberAxisOptions["selectedMember"]>>({
      index: readAmount,
      encodedHostCode: readText,
      name: readWord,
    }),
    pinnedMembers: readAmounts,
    selectedPath: readSteps,
    categoryEncodedHostCodes: readInPlaces(readText, null),
    categoryMemberPaths: readInPlaces(readSteps, []),
    scrollbar: readWithin<NonNullable<MemberAxisOptions["scrollbar"]>>({ enabled: readFlag }),
    forceAxisLabelWidthCapPercentage: readAmount,
    timeUnit: readText,
    dateTimeLabelFormats: readMap(readText),
    periodData: readList(
      readWithin<Period>(
        { first: readAmount, last: readAmount, period: readWord },
        "first",
        "last",
        "period",
      ),
    ),
  };
}

export function valueAxisReaders(readLabel: Reader<PlotLabelOptions>): ReadersOf<ValueAxisOptions> {
  return {
    ...axisReaders(readLabel),
    autoMin: readFlag,
    autoMax: readFlag,
    autoTickInterval: readFlag,
    scaleAtZero: readFlag,
    tickAmount: readAmount,
    minPadding: readAmount,
    maxPadding: readAmount,
    allowDecimals: readFlag,
    ceiling: readAmount,
    reversedStacks: readFlag,
  };
}
