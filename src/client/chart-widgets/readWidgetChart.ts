import type { ColorAxisOptions, GradientStops } from "../../shared/charts/options.ts";
import {
  memberAxisReaders,
  plotLabelReaders,
  valueAxisReaders,
} from "../../shared/charts/readAxisOptions.ts";
import {
  pointReaders,
  readFrame,
  readPixels,
  readPlainColor,
  readStop,
  readStyle,
  readTitle,
  seriesDefaultsReaders,
  seriesReaders,
} from "../../shared/charts/readOptions.ts";
import { isObject, toObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readAmount,
  readEither,
  readFlag,
  readInPlaces,
  readList,
  readMap,
  readObject,
  readText,
  readWithin,
  readWord,
} from "../../shared/core/readers.ts";
import type { SavedLabel } from "./preparation/markings.ts";
import type {
  ColoredRanges,
  KeyMember,
  MemberStep,
  TooltipEntry,
  WidgetChart,
  WidgetLegend,
  WidgetMemberAxis,
  WidgetPoint,
  WidgetPointRecord,
  WidgetSeries,
  WidgetSeriesDefaults,
  WidgetValueAxis,
} from "./WidgetChart.ts";

const readLabel = readWithin<SavedLabel>({
  ...plotLabelReaders,
  oldX: readAmount,
  oldY: readAmount,
  oldRotation: readAmount,
  transformCoordinatesBack: readFlag,
});

const readPointRecord = readWithin<WidgetPointRecord>({
  ...pointReaders,
  hostCode: readWord,
  changeValue: readWord,
  isHostCodePersistent: readFlag,
  memberPath: readList(readWithin<MemberStep>({ hostCode: readWord, description: readWord })),
  memberTooltipInfo: readList(
    readWithin<KeyMember>({ keyDimName: readWord, memberText: readWord, hostCode: readWord }),
  ),
  dateString: readWord,
  dateStringDataIndex: readWord,
  originalY: readAmount,
});

/** A value, a place with a value, or more. */
const readPoint: Reader<WidgetPoint> = (given) => {
  if (isObject(given)) return readPointRecord(given);
  return readAmount(given) ?? readInPlaces(readAmount, null)(given);
};

const readRange = readWithin<NonNullable<ColoredRanges["red"]>>({ customColor: readPlainColor });

const readSeries = readWithin<WidgetSeries>({
  ...seriesReaders,
  data: readInPlaces(readPoint, null),
  hostCode: readWord,
  column: readWord,
  useHighlightColors: readFlag,
  isFirstByLegend: readFlag,
  coloredRanges: readWithin<ColoredRanges>({ red: readRange, green: readRange }),
  markerType: readText,
  markerRadius: readPixels,
});

const readMemberAxis = readWithin<WidgetMemberAxis>({
  ...memberAxisReaders(readLabel),
  categoryOffSets: readList(readAmount),
});

const readValueAxis = readWithin<WidgetValueAxis>({
  ...valueAxisReaders(readLabel),
  plotOriginLine: readFlag,
});

/** Of one that stands alone, a list. */
function readSeveral<Item>(read: Reader<Item>): Reader<readonly Item[]> {
  return readEither(readList(read), (given) => {
    const item = read(given);
    return item && [item];
  });
}

/** The members that points name by their place have two names themselves. */
const readNamedAxis: Reader<WidgetMemberAxis> = (given) => {
  const { names, categories } = toObject(given);
  const isNamed = Array.isArray(names) && !Array.isArray(categories);
  return readMemberAxis(isNamed ? { ...toObject(given), categories: names } : given);
};

/** Colours alone get their places when the chart is prepared. */
const readStops = readList(
  readEither<unknown, unknown>(readStop, readPlainColor),
) as Reader<GradientStops>;

const readColorAxis = readWithin<ColorAxisOptions>({
  stops: readStops,
  min: readAmount,
  max: readAmount,
  tickPositions: readList(readAmount),
  title: readTitle,
  labels: readWithin<NonNullable<ColorAxisOptions["labels"]>>({ format: readText }),
});

const readChart = readWithin<WidgetChart>({
  chart: readFrame,
  title: readTitle,
  colors: readList(readPlainColor),
  plotOptions: readMap(
    readWithin<WidgetSeriesDefaults>({ ...seriesDefaultsReaders, legendType: readText }),
  ),
  series: readSeveral(readSeries),
  xAxis: readSeveral(readNamedAxis),
  yAxis: readSeveral(readValueAxis),
  // Engines of this format take a single axis also as a list.
  colorAxis: (given) => readSeveral(readColorAxis)(given)?.[0],
  legend: readWithin<WidgetLegend>({
    enabled: readFlag,
    reversed: readFlag,
    itemStyle: readStyle,
    itemHiddenStyle: readStyle,
  }),
  aspectRatioMap: readMap(readAmount),
  canUseDynamicScaling: readFlag,
  tooltipDataMap: readMap(
    readList(
      readWithin<TooltipEntry>({
        key: readWord,
        value: readWord,
        seriesId: readWord,
        canSpawn: readFlag,
      }),
    ),
  ),
});

/** Takes a server's JSON as a chart. What is of another type than it should be counts as not sent. */
export function readWidgetChart(json: object): WidgetChart {
  return readChart(json) ?? {};
}

const readPaging = readObject<{ readonly selectedIndex?: number; readonly pageSize?: number }>({
  selectedIndex: readAmount,
  pageSize: readAmount,
});

/** The place on its page of the member that the user was led to. Servers tell the one among all, or -1. */
export function readFocus(paging: unknown): number | undefined {
  const { selectedIndex = -1, pageSize = 0 } = readPaging(paging) ?? {};
  if (selectedIndex < 0) return undefined;
  return pageSize > 0 ? selectedIndex % pageSize : selectedIndex;
}

/** Whether the user was led to a member beyond the first page, of which the chart shows nobody. */
export function isLaterPage(paging: unknown): boolean {
  const { selectedIndex = 0, pageSize = 0 } = readPaging(paging) ?? {};
  return pageSize > 0 && selectedIndex >= pageSize;
}
