import type { Company } from "../company/company.ts";
import { listPlaces, type Place } from "../company/places.ts";
import { type Box, cut, type Point, widen } from "./geometry.ts";
import { LAND } from "./land.ts";
import { listRoads } from "./roads.ts";

/** What a client wants to see: one picture of a map that it puts together from many. */
export interface MapView {
  readonly box: Box;
  readonly width: number;
  readonly height: number;
}

/** Where on the picture a place lies, and how large a degree is there. */
interface Scale {
  readonly place: (point: Point) => string;
  readonly degree: number;
}

type DrawLayer = (company: Company, view: MapView, scale: Scale) => string;

const layers: Readonly<Record<string, DrawLayer>> = {
  regions: drawRegions,
  roads: drawRoads,
  stores: drawStores,
};

/** Draws the layers that are there, one upon the other. */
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
const REGION_COLORS: Readonly<Record<string, string>> = {
  Ireland: "#d9e8c9",
  Benelux: "#f6dfbb",
  "Germany North": "#dddff0",
  "Germany South": "#ecd9e6",
  France: "#f4d6cb",
  Iberia: "#efe6b8",
};

/** Between the north and the south of Germany. */
const GERMAN_MIDDLE = 50.6;

function drawRegions(_: Company, { box, width, height }: MapView, scale: Scale): string {
  // Borders are drawn a little beyond the picture, or they would show at its rim.
  const shown = widen(box, 4 / scale.degree);
  const areas = LAND.flatMap(({ region, areas }) => {
    if (region !== "Germany") return [drawLand(areas, shown, region, scale)];
    const north = { ...shown, south: Math.max(shown.south, GERMAN_MIDDLE) };
    const south = { ...shown, north: Math.min(shown.north, GERMAN_MIDDLE) };
    return [
      drawLand(areas, north, "Germany North", scale),
      drawLand(areas, south, "Germany South", scale),
    ];
  });
  const names = scale.degree > 8 && scale.degree < 90 ? nameRegions(scale) : "";
  return `<rect width="${width}" height="${height}" fill="${SEA}"/>${areas.join("")}${names}`;
}

function drawLand(
  areas: readonly (readonly Point[])[],
  box: Box,
  region: string | undefined,
  { place }: Scale,
): string {
  if (box.south >= box.north) return "";
  const path = areas
    .map((area) => cut(area, box))
    .filter(({ length }) => length > 2)
    .map((area) => `M${area.map(place).join(" ")}Z`);
  if (path.length === 0) return "";
  const color = REGION_COLORS[region ?? ""] ?? LAND_COLOR;
  return `<path d="${path.join("")}" fill="${color}" stroke="#fff" stroke-linejoin="round"/>`;
}

/** Where their names cover neither roads nor cities. */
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

/** Half the width of a city, in degrees. */
const CITY = 0.09;
/** From here on, streets can be told apart. */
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

/** Built-up land around the store, with its streets as soon as they are wide enough. */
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

function nameCity({ latitude, longitude, store }: Place, scale: Scale): string {
  const below: Point = [longitude, latitude - 15 / scale.degree];
  return write(store.name, below, scale, `font-size="12" font-weight="600" fill="#33444c"`);
}

function write(text: string, at: Point, { place }: Scale, look: string): string {
  const [x, y] = place(at).split(",");
  return `<text x="${x}" y="${y}" text-anchor="middle" stroke="#fff" stroke-opacity=".8" stroke-width="3" paint-order="stroke" ${look}>${text}</text>`;
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
