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

/** Reads a point, which can be a value, a pair of `x` and `y`, or an object. */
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

/** Reads a list. A single item without a list becomes a list, too. */
function readSeveral<Item>(read: Reader<Item>): Reader<readonly Item[]> {
  return readEither(readList(read), (given) => {
    const item = read(given);
    return item && [item];
  });
}

/** Servers send the names of the members as `categories` or as `names`. */
const readNamedAxis: Reader<WidgetMemberAxis> = (given) => {
  const { names, categories } = toObject(given);
  const isNamed = Array.isArray(names) && !Array.isArray(categories);
  return readMemberAxis(isNamed ? { ...toObject(given), categories: names } : given);
};

/** Colours without a position get theirs later, in `setupColorAxis`. */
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
  // Servers may also send a list that contains the axis.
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

/** Reads the server's chart. Leaves out all fields of an unexpected type. */
export function readWidgetChart(json: object): WidgetChart {
  return readChart(json) ?? {};
}

const readPaging = readObject<{ readonly selectedIndex?: number; readonly pageSize?: number }>({
  selectedIndex: readAmount,
  pageSize: readAmount,
});

/**
 * Returns the position on its page of the member that the user has searched for. Servers send its position
 * among all members, or -1.
 */
export function readFocus(paging: unknown): number | undefined {
  const { selectedIndex = -1, pageSize = 0 } = readPaging(paging) ?? {};
  if (selectedIndex < 0) return undefined;
  return pageSize > 0 ? selectedIndex % pageSize : selectedIndex;
}

/** Whether the chart shows a later page than the first, because the user has searched for a member on it. */
export function isLaterPage(paging: unknown): boolean {
  const { selectedIndex = 0, pageSize = 0 } = readPaging(paging) ?? {};
  return pageSize > 0 && selectedIndex >= pageSize;
}
