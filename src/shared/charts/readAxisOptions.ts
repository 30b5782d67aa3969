import {
  type Reader,
  type ReadersOf,
  readBoolean,
  readEither,
  readList,
  readLooseObject,
  readMap,
  readNumber,
  readOneOf,
  readPositionalList,
  readText,
  readTextOrNumber,
} from "../core/readers.ts";
import type {
  AxisLabelOptions,
  AxisOptions,
  CategoryGroup,
  MainAxisOptions,
  MemberPathStep,
  Period,
  PlotBand,
  PlotLabelOptions,
  PlotLine,
  ValueAxisOptions,
} from "./options.ts";
import {
  readAlign,
  readNumbers,
  readPixels,
  readPlainColor,
  readStyle,
  readTitle,
  readVerticalAlign,
} from "./readOptions.ts";

export const plotLabelReaders: ReadersOf<PlotLabelOptions> = {
  text: readTextOrNumber,
  align: readAlign,
  verticalAlign: readVerticalAlign,
  x: readNumber,
  y: readNumber,
  rotation: readNumber,
  style: readStyle,
  isChartInvertedOnLabelSave: readBoolean,
};

function createMarkingReaders(readLabel: Reader<PlotLabelOptions>) {
  return { id: readTextOrNumber, color: readPlainColor, zIndex: readNumber, label: readLabel };
}

/** An interval of 0 counts as missing. */
const readInterval: Reader<number> = (data) => {
  const interval = readNumber(data) ?? 0;
  return interval > 0 ? interval : undefined;
};

/**
 * `readLabel` reads the labels of plot lines and bands. Callers provide it, because some need more fields
 * than the chart engine.
 */
function createAxisReaders(readLabel: Reader<PlotLabelOptions>): ReadersOf<AxisOptions> {
  const marking = createMarkingReaders(readLabel);
  return {
    visible: readEither(readBoolean, readOneOf("partial")),
    opposite: readBoolean,
    reversed: readBoolean,
    title: readTitle,
    labels: readLooseObject<AxisLabelOptions>({
      enabled: readBoolean,
      format: readText,
      align: readAlign,
      rotation: readNumber,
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
    min: readNumber,
    max: readNumber,
    softMin: readNumber,
    softMax: readNumber,
    tickInterval: readInterval,
    tickPixelInterval: readNumber,
    tickPositions: readNumbers,
    plotLines: readList(
      readLooseObject<PlotLine>(
        {
          ...marking,
          value: readNumber,
          width: readPixels,
          dashStyle: readText,
          originLine: readBoolean,
        },
        "value",
      ),
    ),
    plotBands: readList(
      readLooseObject<PlotBand>(
        { ...marking, from: readNumber, to: readNumber, isTappable: readBoolean },
        "from",
        "to",
      ),
    ),
  };
}

/** An unreadable name becomes "". If it were left out, all following names would be at the wrong points. */
const readNames = readPositionalList(readTextOrNumber, "");

const readCategoryGroup: Reader<CategoryGroup> = readLooseObject<CategoryGroup>({
  name: readTextOrNumber,
  categories: (data) => readPositionalList<string | CategoryGroup, string>(readCategory, "")(data),
});
const readCategory = readEither(readTextOrNumber, readCategoryGroup);

const readMemberPath = readList(
  readEither(
    readText,
    readLooseObject<Exclude<MemberPathStep, string>>({
      hostCode: readTextOrNumber,
      description: readTextOrNumber,
    }),
  ),
);

export function createMainAxisReaders(
  readLabel: Reader<PlotLabelOptions>,
): ReadersOf<MainAxisOptions> {
  return {
    ...createAxisReaders(readLabel),
    type: readText,
    categories: readNames,
    groupedCategories: readCategoryGroup,
    selectedMember: readLooseObject<NonNullable<MainAxisOptions["selectedMember"]>>({
      index: readNumber,
      encodedHostCode: readText,
      name: readTextOrNumber,
    }),
    pinnedMembers: readNumbers,
    selectedPath: readMemberPath,
    categoryEncodedHostCodes: readPositionalList(readText, null),
    categoryMemberPaths: readPositionalList(readMemberPath, []),
    scrollbar: readLooseObject<NonNullable<MainAxisOptions["scrollbar"]>>({
      enabled: readBoolean,
    }),
    forceAxisLabelWidthCapPercentage: readNumber,
    timeUnit: readText,
    dateTimeLabelFormats: readMap(readText),
    periodData: readList(
      readLooseObject<Period>(
        { first: readNumber, last: readNumber, period: readTextOrNumber },
        "first",
        "last",
        "period",
      ),
    ),
  };
}

export function createValueAxisReaders(
  readLabel: Reader<PlotLabelOptions>,
): ReadersOf<ValueAxisOptions> {
  return {
    ...createAxisReaders(readLabel),
    autoMin: readBoolean,
    autoMax: readBoolean,
    autoTickInterval: readBoolean,
    scaleAtZero: readBoolean,
    tickAmount: readNumber,
    minPadding: readNumber,
    maxPadding: readNumber,
    allowDecimals: readBoolean,
    ceiling: readNumber,
    reversedStacks: readBoolean,
  };
}
