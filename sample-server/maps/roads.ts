import type { Company } from "../company/company.ts";
import { distanceInKm, listStoreLocations, type StoreLocation } from "../company/storeLocations.ts";
import type { Point } from "./geometry.ts";

type Road = readonly [from: Point, over: Point, to: Point];

/** Returns roads between the cities. Two cities have a road if no third one is closer to both of them. */
export function listRoads(company: Company): readonly Road[] {
  const places = listStoreLocations(company);
  return places.flatMap((from, index) =>
    places
      .slice(index + 1)
      .filter((to) => isOnIsland(from) === isOnIsland(to) && areNeighbours(from, to, places))
      .map((to) => makeRoad(from, to, index)),
  );
}

function areNeighbours(
  from: StoreLocation,
  to: StoreLocation,
  places: readonly StoreLocation[],
): boolean {
  const distance = distanceInKm(from, to);
  return !places.some(
    (other) => distanceInKm(from, other) < distance && distanceInKm(to, other) < distance,
  );
}

function isOnIsland({ region }: StoreLocation): boolean {
  return region.name === "Ireland";
}

/** Returns a slightly curved road. */
function makeRoad(from: StoreLocation, to: StoreLocation, index: number): Road {
  const [x, y] = [to.longitude - from.longitude, to.latitude - from.latitude];
  const bend = index % 2 === 0 ? 0.12 : -0.12;
  const over: Point = [from.longitude + x / 2 - y * bend, from.latitude + y / 2 + x * bend];
  return [[from.longitude, from.latitude], over, [to.longitude, to.latitude]];
}
