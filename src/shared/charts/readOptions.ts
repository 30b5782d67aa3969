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
  GeneralOptions,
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

/** In pixels. Larger font sizes, line widths and distances are ignored. */
const MAX_PX = 200;

export const readPixels: Reader<number> = (data) => {
  const length = readNumber(data);
  return length !== undefined && Math.abs(length) <= MAX_PX ? length : undefined;
};

/** Accepts 12, "12" and "12px". Other units are refused, because their values would be used as pixels. */
const readFontSize: Reader<string | number> = (data) => {
  const length = typeof data === "string" ? data.replace(/px$/, "") : data;
  return readPixels(length) === undefined ? undefined : readId(data);
};

/** Matches hexadecimal colours, with or without "#". */
const HEX_COLOR = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;

/**
 * The options may contain these words in place of a colour. "none" means no colour, the others depend on the
 * background of the label.
 */
const LABEL_COLOR_KEYWORDS: readonly string[] = ["none", "contrast", "harmonize"];

/** Refuses unknown colours, because browsers would draw them black. */
export const readPlainColor: Reader<string> = (data) => {
  const text = readText(data);
  if (!text) return undefined;
  if (HEX_COLOR.test(text)) return text.startsWith("#") ? text : `#${text}`;
  const isKnown = globalThis.CSS?.supports("color", text) ?? true;
  return isKnown || LABEL_COLOR_KEYWORDS.includes(text) ? text : undefined;
};

export const readGradientStop: Reader<GradientStops[number]> = (data) => {
  const [position, name] = Array.isArray(data) ? data : [];
  const color = readPlainColor(name);
  return typeof position === "number" && color !== undefined ? [position, color] : undefined;
};
const readGradientStops = readList(readGradientStop);

type LinearCoordinates = { x1: number; y1: number; x2: number; y2: number };
const readLinearCoordinates = readObject<LinearCoordinates>(
  { x1: readNumber, y1: readNumber, x2: readNumber, y2: readNumber },
  "x1",
  "y1",
  "x2",
  "y2",
);

const readRadialCoordinates = readObject<RadialGradient["radialGradient"]>(
  { cx: readNumber, cy: readNumber, r: readNumber },
  "cx",
  "cy",
  "r",
);

const readColor: Reader<string | GradientColor> = (data) => {
  if (!isObject(data)) return readPlainColor(data);
  const stops = readGradientStops(data.stops) ?? [];
  const linearGradient =
    readNumbers(data.linearGradient) ?? readLinearCoordinates(data.linearGradient);
  const radialGradient = readRadialCoordinates(data.radialGradient);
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

export const readGeneralOptions = readLooseObject<GeneralOptions>({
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

/** Without a reader for `data`, because callers may need more fields of the points than the chart engine. */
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
