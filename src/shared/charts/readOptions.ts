import { isObject } from "../core/json.ts";
import {
  type Reader,
  type ReadersOf,
  readAmount,
  readEither,
  readFlag,
  readId,
  readList,
  readObject,
  readOneOf,
  readText,
  readWithin,
  readWord,
} from "../core/readers.ts";
import type {
  DataLabelFilter,
  DataLabelOptions,
  FrameOptions,
  GradientColor,
  GradientStops,
  MarkerOptions,
  PointRecord,
  RadialGradient,
  SeriesDefaults,
  SeriesOptions,
  TextStyle,
  TitleOptions,
} from "./options.ts";

/*
 * Readers for options that come from outside. The compiler reports fields without a reader. Callers that use
 * more fields than the engine add their own readers.
 */

export const readAlign = readOneOf("left", "center", "right");
export const readVerticalAlign = readOneOf("top", "middle", "bottom");
export const readAmounts = readList(readAmount);

/** Texts, lines and gaps can't be larger than this. Larger values are ignored. */
const MOST_PX = 200;

export const readPixels: Reader<number> = (given) => {
  const length = readAmount(given);
  return length !== undefined && Math.abs(length) <= MOST_PX ? length : undefined;
};

/** Accepts 12, "12" and "12px". Other units are refused, because their values would be used as pixels. */
const readFontSize: Reader<string | number> = (given) => {
  const length = typeof given === "string" ? given.replace(/px$/, "") : given;
  return readPixels(length) === undefined ? undefined : readId(given);
};

/** Matches hexadecimal colours, with or without "#". */
const FIGURES = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;

/** No colour, or one that depends on the colours around a label. */
const COLOR_WORDS: readonly string[] = ["none", "contrast", "harmonize"];

/** Refuses unknown colours, because browsers would draw them black. */
export const readPlainColor: Reader<string> = (given) => {
  const text = readText(given);
  if (!text) return undefined;
  if (FIGURES.test(text)) return text.startsWith("#") ? text : `#${text}`;
  const isKnown = globalThis.CSS?.supports("color", text) ?? true;
  return isKnown || COLOR_WORDS.includes(text) ? text : undefined;
};

export const readStop: Reader<GradientStops[number]> = (given) => {
  const [place, name] = Array.isArray(given) ? given : [];
  const color = readPlainColor(name);
  return typeof place === "number" && color !== undefined ? [place, color] : undefined;
};
const readStops = readList(readStop);

type Ends = { x1: number; y1: number; x2: number; y2: number };
const readEnds = readObject<Ends>(
  { x1: readAmount, y1: readAmount, x2: readAmount, y2: readAmount },
  "x1",
  "y1",
  "x2",
  "y2",
);

const readCircle = readObject<RadialGradient["radialGradient"]>(
  { cx: readAmount, cy: readAmount, r: readAmount },
  "cx",
  "cy",
  "r",
);

const readColor: Reader<string | GradientColor> = (given) => {
  if (!isObject(given)) return readPlainColor(given);
  const stops = readStops(given.stops) ?? [];
  const linearGradient = readAmounts(given.linearGradient) ?? readEnds(given.linearGradient);
  const radialGradient = readCircle(given.radialGradient);
  if (stops.length === 0) return undefined;
  if (linearGradient) return { linearGradient, stops };
  return radialGradient && { radialGradient, stops };
};

export const readStyle = readWithin<TextStyle>({
  color: readPlainColor,
  fontFamily: readText,
  fontSize: readFontSize,
  fontWeight: readId,
  textShadow: readEither(readText, readOneOf(false)),
});

export const readTitle = readWithin<TitleOptions>({ text: readWord, style: readStyle });

export const readFrame = readWithin<FrameOptions>({
  type: readText,
  inverted: readFlag,
  backgroundColor: readPlainColor,
  plotBackgroundColor: readText,
  style: readStyle,
  spacing: readAmounts,
  spacingTop: readAmount,
  spacingRight: readAmount,
  spacingBottom: readAmount,
  spacingLeft: readAmount,
  marginTop: readAmount,
  marginRight: readAmount,
  marginBottom: readAmount,
  marginLeft: readAmount,
  zoomType: readText,
  panning: readFlag,
  secondaryShape: readText,
});

const readMarker = readWithin<MarkerOptions>({
  enabled: readFlag,
  symbol: readText,
  radius: readPixels,
  fillColor: readPlainColor,
  lineColor: readPlainColor,
  lineWidth: readPixels,
});

const readDataLabel = readWithin<DataLabelOptions>({
  enabled: readFlag,
  nameLabelsEnabled: readFlag,
  format: readText,
  filter: readWithin<DataLabelFilter>(
    { property: readText, operator: readText, value: readId },
    "property",
    "operator",
  ),
  inside: readFlag,
  align: readAlign,
  verticalAlign: readVerticalAlign,
  rotation: readAmount,
  x: readAmount,
  y: readAmount,
  crop: readFlag,
  overflow: readText,
  padding: readPixels,
  allowOverlap: readFlag,
  labelrank: readAmount,
  backgroundColor: readPlainColor,
  borderColor: readPlainColor,
  borderWidth: readPixels,
  color: readPlainColor,
  style: readStyle,
});
const readDataLabels = readEither(readDataLabel, readList(readDataLabel));

export const seriesDefaultsReaders: ReadersOf<SeriesDefaults> = {
  startAngle: readAmount,
  innerSize: readText,
  neckWidth: readText,
  neckHeight: readText,
  innerRadius: readText,
  stacking: readText,
  lineWidth: readPixels,
  lineColor: readPlainColor,
  fillColor: readColor,
  fillOpacity: readAmount,
  dashStyle: readText,
  borderWidth: readPixels,
  borderColor: readPlainColor,
  groupPadding: readAmount,
  pointPadding: readAmount,
  grouping: readFlag,
  zIndex: readAmount,
  layoutAlgorithm: readText,
  threshold: readAmount,
  marker: readMarker,
  dataLabels: readDataLabels,
};

/** `data` is missing here, because the caller may need more fields of the points than the engine. */
export const seriesReaders: Omit<ReadersOf<SeriesOptions>, "data"> = {
  ...seriesDefaultsReaders,
  type: readText,
  name: readWord,
  seriesId: readId,
  yAxis: readAmount,
  index: readAmount,
  color: readColor,
  visible: readFlag,
};

export const pointReaders: ReadersOf<PointRecord> = {
  x: readAmount,
  y: readAmount,
  name: readWord,
  color: readColor,
  description: readWord,
  dataLabelString: readWord,
  uncappedY: readAmount,
  forceMinLabel: readFlag,
  isSum: readFlag,
  colorValue: readAmount,
  xmin: readAmount,
  xmax: readAmount,
  ymin: readAmount,
  ymax: readAmount,
  value: readAmount,
  id: readWord,
  parent: readWord,
  className: readText,
  sliced: readFlag,
  marker: readMarker,
  dataLabels: readDataLabels,
};
