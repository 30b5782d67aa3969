import type { ColorAxisOptions, GradientStops } from "../../shared/charts/options.ts";
import {
  createMainAxisReaders,
  createValueAxisReaders,
  plotLabelReaders,
} from "../../shared/charts/readAxisOptions.ts";
import {
  pointReaders,
  readGeneralOptions,
  readGradientStop,
  readPixels,
  readPlainColor,
  readStyle,
  readTitle,
  seriesDefaultsReaders,
  seriesReaders,
} from "../../shared/charts/readOptions.ts";
import { isObject, toObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readBoolean,
  readEither,
  readList,
  readLooseObject,
  readMap,
  readNumber,
  readObject,
  readPositionalList,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { SavedLabel } from "./preparation/preparePlotBandsAndLines.ts";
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

const readLabel = readLooseObject<SavedLabel>({
  ...plotLabelReaders,
  oldX: readNumber,
  oldY: readNumber,
  oldRotation: readNumber,
  transformCoordinatesBack: readBoolean,
});

const readPointRecord = readLooseObject<WidgetPointRecord>({
  ...pointReaders,
  hostCode: readTextOrNumber,
  changeValue: readTextOrNumber,
  isHostCodePersistent: readBoolean,
  memberPath: readList(
    readLooseObject<MemberStep>({ hostCode: readTextOrNumber, description: readTextOrNumber }),
  ),
  memberTooltipInfo: readList(
    readLooseObject<KeyMember>({
      keyDimName: readTextOrNumber,
      memberText: readTextOrNumber,
      hostCode: readTextOrNumber,
    }),
  ),
  dateString: readTextOrNumber,
  dateStringDataIndex: readTextOrNumber,
  originalY: readNumber,
});

/** Reads a point, which can be a value, a pair of `x` and `y`, or an object. */
const readPoint: Reader<WidgetPoint> = (data) => {
  if (isObject(data)) return readPointRecord(data);
  return readNumber(data) ?? readPositionalList(readNumber, null)(data);
};

const readRange = readLooseObject<NonNullable<ColoredRanges["red"]>>({
  customColor: readPlainColor,
});

const readSeries = readLooseObject<WidgetSeries>({
  ...seriesReaders,
  data: readPositionalList(readPoint, null),
  hostCode: readTextOrNumber,
  column: readTextOrNumber,
  useHighlightColors: readBoolean,
  isFirstByLegend: readBoolean,
  coloredRanges: readLooseObject<ColoredRanges>({ red: readRange, green: readRange }),
  markerType: readText,
  markerRadius: readPixels,
});

const readMemberAxis = readLooseObject<WidgetMemberAxis>({
  ...createMainAxisReaders(readLabel),
  categoryOffSets: readList(readNumber),
});

const readValueAxis = readLooseObject<WidgetValueAxis>({
  ...createValueAxisReaders(readLabel),
  plotOriginLine: readBoolean,
});

/** Reads a list, or a single item, which becomes a list with one item. */
function readOneOrMany<Item>(read: Reader<Item>): Reader<readonly Item[]> {
  return readEither(readList(read), (data) => {
    const item = read(data);
    return item && [item];
  });
}

/** Some servers send the names of the members as `names` instead of `categories`. */
const readNamedAxis: Reader<WidgetMemberAxis> = (data) => {
  const { names, categories } = toObject(data);
  const isNamed = Array.isArray(names) && !Array.isArray(categories);
  return readMemberAxis(isNamed ? { ...toObject(data), categories: names } : data);
};

/** Each stop is a colour with or without a position on the scale. `withColorAxis` adds missing positions. */
const readStops = readList(
  readEither<unknown, unknown>(readGradientStop, readPlainColor),
) as Reader<GradientStops>;

const readColorAxis = readLooseObject<ColorAxisOptions>({
  stops: readStops,
  min: readNumber,
  max: readNumber,
  tickPositions: readList(readNumber),
  title: readTitle,
  labels: readLooseObject<NonNullable<ColorAxisOptions["labels"]>>({ format: readText }),
});

const readChart = readLooseObject<WidgetChart>({
  chart: readGeneralOptions,
  title: readTitle,
  colors: readList(readPlainColor),
  plotOptions: readMap(
    readLooseObject<WidgetSeriesDefaults>({ ...seriesDefaultsReaders, legendType: readText }),
  ),
  series: readOneOrMany(readSeries),
  xAxis: readOneOrMany(readNamedAxis),
  yAxis: readOneOrMany(readValueAxis),
  // Some servers send the colour axis in a list.
  colorAxis: (data) => readOneOrMany(readColorAxis)(data)?.[0],
  legend: readLooseObject<WidgetLegend>({
    enabled: readBoolean,
    reversed: readBoolean,
    itemStyle: readStyle,
    itemHiddenStyle: readStyle,
  }),
  aspectRatioMap: readMap(readNumber),
  canUseDynamicScaling: readBoolean,
  tooltipDataMap: readMap(
    readList(
      readLooseObject<TooltipEntry>({
        key: readTextOrNumber,
        value: readTextOrNumber,
        seriesId: readTextOrNumber,
        canSpawn: readBoolean,
      }),
    ),
  ),
});

/** Reads the server's chart. Leaves out all fields of an unexpected type. */
export function readWidgetChart(data: object): WidgetChart {
  return readChart(data) ?? {};
}

const readPaging = readObject<{ readonly selectedIndex?: number; readonly pageSize?: number }>({
  selectedIndex: readNumber,
  pageSize: readNumber,
});

/**
 * Returns the index of the member that the user has searched for, counted on its own page. Servers send the
 * index among all members, or -1.
 */
export function readFocusedMemberIndex(paging: unknown): number | undefined {
  const { selectedIndex = -1, pageSize = 0 } = readPaging(paging) ?? {};
  if (selectedIndex < 0) return undefined;
  return pageSize > 0 ? selectedIndex % pageSize : selectedIndex;
}

/** Whether the chart shows a later page than the first, because the user has searched for a member on it. */
export function isAfterFirstPage(paging: unknown): boolean {
  const { selectedIndex = 0, pageSize = 0 } = readPaging(paging) ?? {};
  return pageSize > 0 && selectedIndex >= pageSize;
}
