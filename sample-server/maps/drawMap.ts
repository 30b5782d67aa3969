import type { Company } from "../company/company.ts";
import { listStoreLocations, type StoreLocation } from "../company/storeLocations.ts";
import { type Box, clipToBox, type Point, widenBox } from "./geometry.ts";
import { LAND } from "./land.ts";
import { GROWTH_STEPS, SIZE_STEPS, STORE_COLOR } from "./legendSteps.ts";
import { listRoads } from "./roads.ts";

/** The part of the map that a client requests as one image. Clients put many such images together. */
export interface MapView {
  readonly box: Box;
  readonly width: number;
  readonly height: number;
  /** For each member, the step of the legend that its figure has reached, by host code. */
  readonly legendSteps?: ReadonlyMap<string, number>;
}

/** Converts degrees to pixels of the image. */
interface MapScale {
  readonly toPixels: (point: Point) => string;
  readonly pxPerDegree: number;
}

type DrawLayer = (company: Company, view: MapView, scale: MapScale) => string;

const layers: Readonly<Record<string, DrawLayer>> = {
  land: drawAllLand,
  regionFigures: drawRegionFigures,
  regions: drawRegions,
  roads: drawRoads,
  storeFigures: drawStoreFigures,
  stores: drawStores,
};

/** Draws the layers on top of each other, and ignores unknown names. */
export function drawMap(company: Company, layerNames: readonly string[], view: MapView): string {
  const { box, height, width } = view;
  const pxPerDegree = width / (box.east - box.west);
  const pxPerLatitude = height / (box.north - box.south);
  const toPixels = ([x, y]: Point) =>
    `${round((x - box.west) * pxPerDegree)},${round((box.north - y) * pxPerLatitude)}`;
  const drawn = layerNames.map(
    (name) => layers[name]?.(company, view, { toPixels, pxPerDegree }) ?? "",
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="Open Sans, Segoe UI, Roboto, Helvetica, Arial, sans-serif">${drawn.join("")}</svg>`;
}

const SEA = "#cfe0e6";
const LAND_COLOR = "#eceeea";
/** Land is drawn slightly beyond the image. Otherwise, its border would be visible at the edges. */
const MARGIN_PX = 4;
const REGION_COLORS: Readonly<Record<string, string>> = {
  Ireland: "#d9e8c9",
  Benelux: "#f6dfbb",
  "Germany North": "#dddff0",
  "Germany South": "#ecd9e6",
  France: "#f4d6cb",
  Iberia: "#efe6b8",
};

function drawRegions(company: Company, view: MapView, scale: MapScale): string {
  const names = scale.pxPerDegree > 8 && scale.pxPerDegree < 90 ? drawRegionNames(scale) : "";
  return `${drawAllLand(company, view, scale, REGION_COLORS)}${names}`;
}

function drawAllLand(
  _: Company,
  { box, width, height }: MapView,
  scale: MapScale,
  colors: Readonly<Record<string, string>> = {},
): string {
  const visibleBox = widenBox(box, MARGIN_PX / scale.pxPerDegree);
  const areas = LAND.map(({ region = "", areas }) =>
    drawLand(areas, visibleBox, colors[region] ?? LAND_COLOR, scale),
  );
  return `<rect width="${width}" height="${height}" fill="${SEA}"/>${areas.join("")}`;
}

/** Draws the regions that have figures, each in the colour of its step. */
function drawRegionFigures({ dimensions }: Company, view: MapView, scale: MapScale): string {
  const visibleBox = widenBox(view.box, MARGIN_PX / scale.pxPerDegree);
  const areas = dimensions.region.members.map(({ hostCode, name }) => {
    const color = GROWTH_STEPS[view.legendSteps?.get(hostCode) ?? -1]?.color;
    const land = LAND.find(({ region }) => region === name);
    return color && land ? drawLand(land.areas, visibleBox, color, scale) : "";
  });
  return `<g fill-opacity=".85">${areas.join("")}</g>`;
}

/** Draws the stores that have figures, each in the size of its step. */
function drawStoreFigures(company: Company, { legendSteps }: MapView, scale: MapScale): string {
  const marks = listStoreLocations(company).flatMap((city) => {
    const size = SIZE_STEPS[legendSteps?.get(city.store.hostCode) ?? -1];
    if (size === undefined) return [];
    const [x, y] = scale.toPixels([city.longitude, city.latitude]).split(",");
    const name = scale.pxPerDegree < 45 ? "" : drawCityName(city, scale, size / 2);
    return `<circle cx="${x}" cy="${y}" r="${size / 2}"/>${name}`;
  });
  return `<g fill="${STORE_COLOR}" fill-opacity=".85" stroke="#fff">${marks.join("")}</g>`;
}

function drawLand(
  areas: readonly (readonly Point[])[],
  box: Box,
  color: string,
  { toPixels }: MapScale,
): string {
  const path = areas
    .map((area) => clipToBox(area, box))
    .filter(({ length }) => length > 2)
    .map((area) => `M${area.map(toPixels).join(" ")}Z`);
  if (path.length === 0) return "";
  return `<path d="${path.join("")}" fill="${color}" stroke="#fff" stroke-linejoin="round"/>`;
}

/** Positions at which the names cover neither roads nor cities. */
const REGION_NAMES: Readonly<Record<string, Point>> = {
  Ireland: [-12, 53.4],
  Benelux: [2.3, 53],
  "Germany North": [11.5, 51.2],
  "Germany South": [9.2, 50],
  France: [0.9, 46.3],
  Iberia: [-4.4, 38.4],
};

function drawRegionNames(scale: MapScale): string {
  const size = Math.min(15, 9 + scale.pxPerDegree / 8);
  const attributes = `font-size="${round(size)}" fill="#5c6b66"`;
  const names = Object.entries(REGION_NAMES);
  return names.map(([name, position]) => drawText(name, position, scale, attributes)).join("");
}

/** In degrees. */
const CITY_RADIUS = 0.09;
/** Streets are drawn if one degree is at least this wide. */
const MIN_DEGREE_PX_FOR_STREETS = 700;

function drawRoads(company: Company, { box }: MapView, scale: MapScale): string {
  const { pxPerDegree, toPixels } = scale;
  const width = Math.min(7, 0.8 + Math.sqrt(pxPerDegree) / 14);
  const roads = listRoads(company).map(
    ([from, over, to]) => `M${toPixels(from)}Q${toPixels(over)} ${toPixels(to)}`,
  );
  const line = `<path d="${roads.join("")}" fill="none" stroke-linecap="round"`;
  const near = widenBox(box, CITY_RADIUS * 2);
  const cities = listStoreLocations(company)
    .filter(({ latitude, longitude }) => clipToBox([[longitude, latitude]], near).length > 0)
    .map((city, index) => drawCity(city, index, scale));
  return `${cities.join("")}${line} stroke="#b99a6b" stroke-width="${round(width + 1.4)}"/>${line} stroke="#fffaf0" stroke-width="${round(width)}"/>`;
}

/** Draws the built-up area around a store, and its streets if there is enough room. */
function drawCity(
  { latitude, longitude }: StoreLocation,
  index: number,
  { pxPerDegree, toPixels }: MapScale,
): string {
  if (pxPerDegree < 60) return "";
  const corners = Array.from({ length: 18 }, (_, corner): Point => {
    const angle = (corner / 18) * 2 * Math.PI;
    const reach = CITY_RADIUS * (0.85 + 0.15 * Math.sin((corner * Math.PI) / 3 + longitude * 9));
    return [longitude + reach * Math.cos(angle), latitude + reach * 0.7 * Math.sin(angle)];
  });
  const shape = `<path d="M${corners.map(toPixels).join(" ")}Z" stroke-linejoin="round"`;
  const builtUpArea = `${shape} fill="#dcd7cf" stroke="#dcd7cf" stroke-width="${round(pxPerDegree * 0.02)}"/>`;
  if (pxPerDegree < MIN_DEGREE_PX_FOR_STREETS) return builtUpArea;
  const id = `streets${index}`;
  const [wide, high] = [round(pxPerDegree * 0.011), round(pxPerDegree * 0.007)];
  const rotation = round((longitude * 37) % 45);
  return `<pattern id="${id}" width="${wide}" height="${high}" patternUnits="userSpaceOnUse" patternTransform="translate(${toPixels([longitude, latitude])}) rotate(${rotation})"><path d="M0 0H${wide}M0 0V${high}" stroke="#fff" stroke-width="${round(pxPerDegree / 900)}"/></pattern>${builtUpArea}${shape} fill="url(#${id})"/>`;
}

function drawStores(company: Company, _: MapView, scale: MapScale): string {
  const { pxPerDegree, toPixels } = scale;
  const places = listStoreLocations(company);
  const dots = places.map(({ latitude, longitude }) => {
    const [x, y] = toPixels([longitude, latitude]).split(",");
    return `<circle cx="${x}" cy="${y}" r="${pxPerDegree < 30 ? 2 : 3.5}"/>`;
  });
  const names = pxPerDegree < 45 ? [] : places.map((city) => drawCityName(city, scale));
  return `<g fill="#33505b" stroke="#fff">${dots.join("")}</g>${names.join("")}`;
}

function drawCityName(
  { latitude, longitude, store }: StoreLocation,
  scale: MapScale,
  radius = 3.5,
): string {
  const below: Point = [longitude, latitude - (radius + 11.5) / scale.pxPerDegree];
  return drawText(store.name, below, scale, `font-size="12" font-weight="600" fill="#33444c"`);
}

function drawText(
  text: string,
  position: Point,
  { toPixels }: MapScale,
  attributes: string,
): string {
  const [x, y] = toPixels(position).split(",");
  return `<text x="${x}" y="${y}" text-anchor="middle" stroke="#fff" stroke-opacity=".8" stroke-width="3" paint-order="stroke" ${attributes}>${text}</text>`;
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
