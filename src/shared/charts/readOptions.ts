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

export const readStop: Reader<GradientStops[number]> = (given) => {
  const [place, color] = Array.isArray(given) ? given : [];
  return typeof place === "number" && typeof color === "string" ? [place, color] : undefined;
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
  if (!isObject(given)) return readText(given);
  const stops = readStops(given.stops) ?? [];
  const linearGradient = readAmounts(given.linearGradient) ?? readEnds(given.linearGradient);
  const radialGradient = readCircle(given.radialGradient);
  if (stops.length === 0) return undefined;
  if (linearGradient) return { linearGradient, stops };
  return radialGradient && { radialGradient, stops };
};

export const readStyle = readWithin<TextStyle>({
  color: readText,
  fontFamily: readText,
  fontSize: readId,
  fontWeight: readId,
  textShadow: readEither(readText, readOneOf(false)),
});

export const readTitle = readWithin<TitleOptions>({ text: readWord, style: readStyle });

export const readFrame = readWithin<FrameOptions>({
  type: readText,
  inverted: readFlag,
  backgroundColor: readText,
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
  radius: readAmount,
  fillColor: readText,
  lineColor: readText,
  lineWidth: readAmount,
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
  padding: readAmount,
  allowOverlap: readFlag,
  labelrank: readAmount,
  backgroundColor: readText,
  borderColor: readText,
  borderWidth: readAmount,
  color: readText,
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
  lineWidth: readAmount,
  lineColor: readText,
  fillColor: readColor,
  fillOpacity: readAmount,
  dashStyle: readText,
  borderWidth: readAmount,
  borderColor: readText,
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
