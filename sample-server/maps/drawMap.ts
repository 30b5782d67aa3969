import type { Company } from "../company/company.ts";
import { listPlaces, type Place } from "../company/places.ts";
import { type Box, cut, type Point, widen } from "./geometry.ts";
import { LAND } from "./land.ts";
import { listRoads } from "./roads.ts";
import { GROWTH_STEPS, SIZE_STEPS, STORE_COLOR } from "./steps.ts";

/** The part of the map that a client requests as one image. Clients put many such images together. */
export interface MapView {
  readonly box: Box;
  readonly width: number;
  readonly height: number;
  /** For each member, the step of the legend that its figure has reached, by host code. */
  readonly steps?: ReadonlyMap<string, number>;
}

/** Converts degrees to pixels of the image. */
interface Scale {
  readonly place: (point: Point) => string;
  readonly degree: number;
}

type DrawLayer = (company: Company, view: MapView, scale: Scale) => string;

const layers: Readonly<Record<string, DrawLayer>> = {
  land: drawWorld,
  regionFigures: drawRegionFigures,
  regions: drawRegions,
  roads: drawRoads,
  storeFigures: drawStoreFigures,
  stores: drawStores,
};

/** Draws the layers on top of each other, and ignores unknown names. */
export function drawMap(company: Company, names: readonly string[], view: MapView): string {
  const { box, height, width } = view;
  const degree = width / (box.east - box.west);
  const stretch = height / (box.north - box.south);
  const place = ([x, y]: Point) =>
    `${round((x - box.west) * degree)},${round((box.north - y) * stretch)}`;
  const drawn = names.map((name) => layers[name]?.(company, view, { place, degree }) ?? "");
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="Open Sans, Segoe UI, Roboto, Helvetica, Arial, sans-serif">${drawn.join("")}</svg>`;
}

const SEA = "#cfe0e6";
const LAND_COLOR = "#eceeea";
/** Land is drawn slightly beyond the image. Otherwise, its border would be visible at the edges. */
const RIM_PX = 4;
const REGION_COLORS: Readonly<Record<string, string>> = {
  Ireland: "#d9e8c9",
  Benelux: "#f6dfbb",
  "Germany North": "#dddff0",
  "Germany South": "#ecd9e6",
  France: "#f4d6cb",
  Iberia: "#efe6b8",
};

function drawRegions(company: Company, view: MapView, scale: Scale): string {
  const names = scale.degree > 8 && scale.degree < 90 ? nameRegions(scale) : "";
  return `${drawWorld(company, view, scale, REGION_COLORS)}${names}`;
}

function drawWorld(
  _: Company,
  { box, width, height }: MapView,
  scale: Scale,
  colors: Readonly<Record<string, string>> = {},
): string {
  const shown = widen(box, RIM_PX / scale.degree);
  const areas = LAND.map(({ region = "", areas }) =>
    drawLand(areas, shown, colors[region] ?? LAND_COLOR, scale),
  );
  return `<rect width="${width}" height="${height}" fill="${SEA}"/>${areas.join("")}`;
}

/** Draws the regions that have figures, each in the colour of its step. */
function drawRegionFigures({ dimensions }: Company, view: MapView, scale: Scale): string {
  const shown = widen(view.box, RIM_PX / scale.degree);
  const areas = dimensions.region.members.map(({ hostCode, name }) => {
    const color = GROWTH_STEPS[view.steps?.get(hostCode) ?? -1]?.color;
    const land = LAND.find(({ region }) => region === name);
    return color && land ? drawLand(land.areas, shown, color, scale) : "";
  });
  return `<g fill-opacity=".85">${areas.join("")}</g>`;
}

/** Draws the stores that have figures, each in the size of its step. */
function drawStoreFigures(company: Company, { steps }: MapView, scale: Scale): string {
  const marks = listPlaces(company).flatMap((city) => {
    const size = SIZE_STEPS[steps?.get(city.store.hostCode) ?? -1];
    if (size === undefined) return [];
    const [x, y] = scale.place([city.longitude, city.latitude]).split(",");
    const name = scale.degree < 45 ? "" : nameCity(city, scale, size / 2);
    return `<circle cx="${x}" cy="${y}" r="${size / 2}"/>${name}`;
  });
  return `<g fill="${STORE_COLOR}" fill-opacity=".85" stroke="#fff">${marks.join("")}</g>`;
}

function drawLand(
  areas: readonly (readonly Point[])[],
  box: Box,
  color: string,
  { place }: Scale,
): string {
  const path = areas
    .map((area) => cut(area, box))
    .filter(({ length }) => length > 2)
    .map((area) => `M${area.map(place).join(" ")}Z`);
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

function nameRegions(scale: Scale): string {
  const size = Math.min(15, 9 + scale.degree / 8);
  const look = `font-size="${round(size)}" fill="#5c6b66"`;
  const names = Object.entries(REGION_NAMES);
  return names.map(([name, middle]) => write(name, middle, scale, look)).join("");
}

/** In degrees. */
const CITY = 0.09;
/** Streets are drawn if one degree is at least this wide. */
const STREETS_PX = 700;

function drawRoads(company: Company, { box }: MapView, scale: Scale): string {
  const { degree, place } = scale;
  const width = Math.min(7, 0.8 + Math.sqrt(degree) / 14);
  const roads = listRoads(company).map(
    ([from, over, to]) => `M${place(from)}Q${place(over)} ${place(to)}`,
  );
  const line = `<path d="${roads.join("")}" fill="none" stroke-linecap="round"`;
  const near = widen(box, CITY * 2);
  const cities = listPlaces(company)
    .filter(({ latitude, longitude }) => cut([[longitude, latitude]], near).length > 0)
    .map((city, index) => drawCity(city, index, scale));
  return `${cities.join("")}${line} stroke="#b99a6b" stroke-width="${round(width + 1.4)}"/>${line} stroke="#fffaf0" stroke-width="${round(width)}"/>`;
}

/** Draws the built-up area around a store, and its streets if there is enough room. */
function drawCity({ latitude, longitude }: Place, index: number, { degree, place }: Scale): string {
  if (degree < 60) return "";
  const corners = Array.from({ length: 18 }, (_, corner): Point => {
    const angle = (corner / 18) * 2 * Math.PI;
    const reach = CITY * (0.85 + 0.15 * Math.sin((corner * Math.PI) / 3 + longitude * 9));
    return [longitude + reach * Math.cos(angle), latitude + reach * 0.7 * Math.sin(angle)];
  });
  const shape = `<path d="M${corners.map(place).join(" ")}Z" stroke-linejoin="round"`;
  const built = `${shape} fill="#dcd7cf" stroke="#dcd7cf" stroke-width="${round(degree * 0.02)}"/>`;
  if (degree < STREETS_PX) return built;
  const id = `streets${index}`;
  const [wide, high] = [round(degree * 0.011), round(degree * 0.007)];
  const turned = round((longitude * 37) % 45);
  return `<pattern id="${id}" width="${wide}" height="${high}" patternUnits="userSpaceOnUse" patternTransform="translate(${place([longitude, latitude])}) rotate(${turned})"><path d="M0 0H${wide}M0 0V${high}" stroke="#fff" stroke-width="${round(degree / 900)}"/></pattern>${built}${shape} fill="url(#${id})"/>`;
}

function drawStores(company: Company, _: MapView, scale: Scale): string {
  const { degree, place } = scale;
  const places = listPlaces(company);
  const dots = places.map(({ latitude, longitude }) => {
    const [x, y] = place([longitude, latitude]).split(",");
    return `<circle cx="${x}" cy="${y}" r="${degree < 30 ? 2 : 3.5}"/>`;
  });
  const names = degree < 45 ? [] : places.map((city) => nameCity(city, scale));
  return `<g fill="#33505b" stroke="#fff">${dots.join("")}</g>${names.join("")}`;
}

function nameCity({ latitude, longitude, store }: Place, scale: Scale, radius = 3.5): string {
  const below: Point = [longitude, latitude - (radius + 11.5) / scale.degree];
  return write(store.name, below, scale, `font-size="12" font-weight="600" fill="#33444c"`);
}

function write(text: string, at: Point, { place }: Scale, look: string): string {
  const [x, y] = place(at).split(",");
  return `<text x="${x}" y="${y}" text-anchor="middle" stroke="#fff" stroke-opacity=".8" stroke-width="3" paint-order="stroke" ${look}>${text}</text>`;
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
