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
 * Readers for options that come from outside. The compiler wants one for each field. Those who read
 * more of an object than the engine does put their own beside these.
 */

export const readAlign = readOneOf("left", "center", "right");
export const readVerticalAlign = readOneOf("top", "middle", "bottom");
export const readAmounts = readList(readAmount);

/** No text, line or gap of a chart is larger. */
const MOST_PX = 200;

/** A length on the screen. */
export const readPixels: Reader<number> = (given) => {
  const length = readAmount(given);
  return length !== undefined && Math.abs(length) <= MOST_PX ? length : undefined;
};

/** Pixels, also with their unit. Other units would be taken for them. */
const readFontSize: Reader<string | number> = (given) => {
  const length = typeof given === "string" ? given.replace(/px$/, "") : given;
  return readPixels(length) === undefined ? undefined : readId(given);
};

/** Colours in figures, with the "#" or without. */
const FIGURES = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i;

/** Nothing, and what labels take from the colours around them. */
const COLOR_WORDS: readonly string[] = ["none", "contrast", "harmonize"];

/** What the page doesn't know as a colour, it would draw black. */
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

/** A colour by name or figures, or one that passes into others. */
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

/** The points are read by who knows what else they hold. */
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
