import type { Corner, MapSelection } from "../widgets/MapSelection.ts";

/** The reference system of all maps of widgets. */
const REFERENCE_SYSTEM = "EPSG:4326";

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
