import type { GeoPosition, MapSelection } from "../widgets/MapSelection.ts";

/** The coordinate system of all map widgets. */
const COORDINATE_SYSTEM = "EPSG:4326";

/** Coordinates are rounded to a millionth of a degree, which is about 10 cm on the ground. */
const PRECISION = 1e6;

/** Returns the area within these corners. The last corner is connected to the first. */
export function createMapSelection(
  corners: readonly { readonly lat: number; readonly lng: number }[],
): MapSelection {
  const round = (degrees: number) => Math.round(degrees * PRECISION) / PRECISION;
  const ring = corners.map(({ lat, lng }): GeoPosition => [round(lng), round(lat)]);
  const [first] = ring;
  const closed = first ? [...ring, first] : [];
  return {
    type: "FeatureCollection",
    features: [
      {
        type: "Feature",
        properties: {},
        geometry: { type: "Polygon", coordinates: [closed] },
      },
    ],
    crs: { type: "name", properties: { name: COORDINATE_SYSTEM } },
  };
}
