import type { Company } from "../company/company.ts";
import { distanceInKm, listPlaces, type Place } from "../company/places.ts";
import type { Point } from "./geometry.ts";

type Road = readonly [from: Point, over: Point, to: Point];

/** Returns roads between the cities. Two cities have a road if no third one is closer to both of them. */
export function listRoads(company: Company): readonly Road[] {
  const places = listPlaces(company);
  return places.flatMap((from, index) =>
    places
      .slice(index + 1)
      .filter((to) => isOnIsland(from) === isOnIsland(to) && areNeighbours(from, to, places))
      .map((to) => lead(from, to, index)),
  );
}

function areNeighbours(from: Place, to: Place, places: readonly Place[]): boolean {
  const distance = distanceInKm(from, to);
  return !places.some(
    (other) => distanceInKm(from, other) < distance && distanceInKm(to, other) < distance,
  );
}

function isOnIsland({ region }: Place): boolean {
  return region.name === "Ireland";
}

/** Returns a slightly curved road. */
function lead(from: Place, to: Place, index: number): Road {
  const [x, y] = [to.longitude - from.longitude, to.latitude - from.latitude];
  const bend = index % 2 === 0 ? 0.12 : -0.12;
  const over: Point = [from.longitude + x / 2 - y * bend, from.latitude + y / 2 + x * bend];
  return [[from.longitude, from.latitude], over, [to.longitude, to.latitude]];
}
