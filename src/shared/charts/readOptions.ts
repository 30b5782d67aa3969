import { isObject } from "../core/json.ts";
import {
  type Reader,
  type ReadersOf,
  readBoolean,
  readEither,
  readId,
  readList,
  readLooseObject,
  readNumber,
  readObject,
  readOneOf,
  readText,
  readTextOrNumber,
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
export const readNumbers = readList(readNumber);

/** Larger font sizes, line widths and distances are ignored. */
const MAX_PX = 200;

export const readPixels: Reader<number> = (given) => {
  const length = readNumber(given);
  return length !== undefined && Math.abs(length) <= MAX_PX ? length : undefined;
};

/** Accepts 12, "12" and "12px". Other units are refused, because their values would be used as pixels. */
const readFontSize: Reader<string | number> = (given) => {
  const length = typeof given === "string" ? given.replace(/px$/, "") : given;
  return readPixels(length) === undefined ? undefined : readId(given);
};

/** Matches hexadecimal colours, with or without "#". */
const HEX_COLOR = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;

/**
 * These words are accepted as well. "none" means no colour, the others depend on the background of the label.
 */
const COLOR_WORDS: readonly string[] = ["none", "contrast", "harmonize"];

/** Refuses unknown colours, because browsers would draw them black. */
export const readPlainColor: Reader<string> = (given) => {
  const text = readText(given);
  if (!text) return undefined;
  if (HEX_COLOR.test(text)) return text.startsWith("#") ? text : `#${text}`;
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
  { x1: readNumber, y1: readNumber, x2: readNumber, y2: readNumber },
  "x1",
  "y1",
  "x2",
  "y2",
);

const readCircle = readObject<RadialGradient["radialGradient"]>(
  { cx: readNumber, cy: readNumber, r: readNumber },
  "cx",
  "cy",
  "r",
);

const readColor: Reader<string | GradientColor> = (given) => {
  if (!isObject(given)) return readPlainColor(given);
  const stops = readStops(given.stops) ?? [];
  const linearGradient = readNumbers(given.linearGradient) ?? readEnds(given.linearGradient);
  const radialGradient = readCircle(given.radialGradient);
  if (stops.length === 0) return undefined;
  if (linearGradient) return { linearGradient, stops };
  return radialGradient && { radialGradient, stops };
};

export const readStyle = readLooseObject<TextStyle>({
  color: readPlainColor,
  fontFamily: readText,
  fontSize: readFontSize,
  fontWeight: readId,
  textShadow: readEither(readText, readOneOf(false)),
});

export const readTitle = readLooseObject<TitleOptions>({
  text: readTextOrNumber,
  style: readStyle,
});

export const readFrame = readLooseObject<FrameOptions>({
  type: readText,
  inverted: readBoolean,
  backgroundColor: readPlainColor,
  plotBackgroundColor: readText,
  style: readStyle,
  spacing: readNumbers,
  spacingTop: readNumber,
  spacingRight: readNumber,
  spacingBottom: readNumber,
  spacingLeft: readNumber,
  marginTop: readNumber,
  marginRight: readNumber,
  marginBottom: readNumber,
  marginLeft: readNumber,
  zoomType: readText,
  panning: readBoolean,
  secondaryShape: readText,
});

const readMarker = readLooseObject<MarkerOptions>({
  enabled: readBoolean,
  symbol: readText,
  radius: readPixels,
  fillColor: readPlainColor,
  lineColor: readPlainColor,
  lineWidth: readPixels,
});

const readDataLabel = readLooseObject<DataLabelOptions>({
  enabled: readBoolean,
  nameLabelsEnabled: readBoolean,
  format: readText,
  filter: readLooseObject<DataLabelFilter>(
    { property: readText, operator: readText, value: readId },
    "property",
    "operator",
  ),
  inside: readBoolean,
  align: readAlign,
  verticalAlign: readVerticalAlign,
  rotation: readNumber,
  x: readNumber,
  y: readNumber,
  crop: readBoolean,
  overflow: readText,
  padding: readPixels,
  allowOverlap: readBoolean,
  labelrank: readNumber,
  backgroundColor: readPlainColor,
  borderColor: readPlainColor,
  borderWidth: readPixels,
  color: readPlainColor,
  style: readStyle,
});
const readDataLabels = readEither(readDataLabel, readList(readDataLabel));

export const seriesDefaultsReaders: ReadersOf<SeriesDefaults> = {
  startAngle: readNumber,
  innerSize: readText,
  neckWidth: readText,
  neckHeight: readText,
  innerRadius: readText,
  stacking: readText,
  lineWidth: readPixels,
  lineColor: readPlainColor,
  fillColor: readColor,
  fillOpacity: readNumber,
  dashStyle: readText,
  borderWidth: readPixels,
  borderColor: readPlainColor,
  groupPadding: readNumber,
  pointPadding: readNumber,
  grouping: readBoolean,
  zIndex: readNumber,
  layoutAlgorithm: readText,
  threshold: readNumber,
  marker: readMarker,
  dataLabels: readDataLabels,
};

/** Without a reader for `data`, because callers may need more fields of the points than the engine. */
export const seriesReaders: Omit<ReadersOf<SeriesOptions>, "data"> = {
  ...seriesDefaultsReaders,
  type: readText,
  name: readTextOrNumber,
  seriesId: readId,
  yAxis: readNumber,
  index: readNumber,
  color: readColor,
  visible: readBoolean,
};

export const pointReaders: ReadersOf<PointRecord> = {
  x: readNumber,
  y: readNumber,
  name: readTextOrNumber,
  color: readColor,
  description: readTextOrNumber,
  dataLabelString: readTextOrNumber,
  uncappedY: readNumber,
  forceMinLabel: readBoolean,
  isSum: readBoolean,
  colorValue: readNumber,
  xmin: readNumber,
  xmax: readNumber,
  ymin: readNumber,
  ymax: readNumber,
  value: readNumber,
  id: readTextOrNumber,
  parent: readTextOrNumber,
  className: readText,
  sliced: readBoolean,
  marker: readMarker,
  dataLabels: readDataLabels,
};
