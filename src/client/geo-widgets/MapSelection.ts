/** To the east and to the north, in degrees: the order in which selections name them. */
type Corner = [longitude: number, latitude: number];

/** The reference system of all maps of widgets. */
const REFERENCE_SYSTEM = "EPSG:4326";

/** The part of a map that a user has marked, as GeoJSON. */
export interface MapSelection {
  type: "FeatureCollection";
  features: {
    type: "Feature";
    properties: Record<string, never>;
    geometry: { type: "Polygon"; coordinates: Corner[][] };
  }[];
  crs: { type: "name"; properties: { name: string } };
}

/** Where on the screen it lies, and how high the map around it is. */
export interface MarkedPlace {
  readonly x: number;
  readonly y: number;
  readonly mapHeight: number;
}

/** More decimals than these tell nothing: a millionth of a degree is a step on the ground. */
const PRECISION = 1e6;

/** The area within these corners, of which the first follows the last. */
export function selectWithin(
  corners: readonly { readonly lat: number; readonly lng: number }[],
): MapSelection {
  const round = (degrees: number) => Math.round(degrees * PRECISION) / PRECISION;
  const ring = corners.map(({ lat, lng }): Corner => [round(lng), round(lat)]);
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
    crs: { type: "name", properties: { name: REFERENCE_SYSTEM } },
  };
}
