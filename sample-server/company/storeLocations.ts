import type { Company } from "./company.ts";
import type { Member } from "./dimensions.ts";

/** In degrees. North and east are positive. */
export interface Position {
  readonly latitude: number;
  readonly longitude: number;
}

export interface StoreLocation extends Position {
  readonly store: Member;
  readonly region: Member;
}

/** The latitude and longitude of the cities with a store. */
const CITIES = `
Dublin 53.35 -6.26, Cork 51.9 -8.47, Galway 53.27 -9.05, Limerick 52.66 -8.63
Amsterdam 52.37 4.9, Rotterdam 51.92 4.48, Utrecht 52.09 5.12, Antwerp 51.22 4.4, Ghent 51.05 3.72
Hamburg 53.55 9.99, Berlin 52.52 13.4, Bremen 53.08 8.8, Hanover 52.37 9.73
Munich 48.14 11.58, Stuttgart 48.78 9.18, Nuremberg 49.45 11.08, Freiburg 47.99 7.85
Paris 48.86 2.35, Lyon 45.76 4.84, Nantes 47.22 -1.55, Bordeaux 44.84 -0.58
Lisbon 38.72 -9.14, Porto 41.15 -8.61, Madrid 40.42 -3.7, Valencia 39.47 -0.38
`;

const cities = new Map(
  CITIES.trim()
    .split(/[,\n]\s*/)
    .map((line) => {
      const [name = "", latitude, longitude] = line.split(" ");
      return [name, { latitude: Number(latitude), longitude: Number(longitude) }];
    }),
);

export const STORE_POSITIONS: readonly Position[] = [...cities.values()];

export function listStoreLocations({ dimensions }: Company): readonly StoreLocation[] {
  const { region, store } = dimensions;
  return store.members.flatMap((member, position) => {
    const city = cities.get(member.name);
    const memberRegion = region.members[region.memberOf[position] ?? -1];
    return city && memberRegion ? [{ ...city, store: member, region: memberRegion }] : [];
  });
}

const EARTH_RADIUS_KM = 6371;

export function distanceInKm(one: Position, other: Position): number {
  const toRadians = (degrees: number) => (degrees * Math.PI) / 180;
  const half = (from: number, to: number) => Math.sin(toRadians(to - from) / 2) ** 2;
  const north = half(one.latitude, other.latitude);
  const east = half(one.longitude, other.longitude);
  const shrinking = Math.cos(toRadians(one.latitude)) * Math.cos(toRadians(other.latitude)) * east;
  return 2 * EARTH_RADIUS_KM * Math.asin(Math.sqrt(north + shrinking));
}
