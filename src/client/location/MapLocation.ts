import type { JsonObject } from "../../shared/core/json.ts";
import {
  readId,
  readJsonObject,
  readList,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { StoredLocation } from "../connection/User.ts";

interface LocationField {
  readonly id?: number;
  readonly name: string;
  readonly value?: string | number;
}

/** A member with coordinates, such as a store. If it was selected by a link, only its host code is known. */
export interface MapLocation extends StoredLocation {
  readonly latitude?: number;
  readonly longitude?: number;
  /** The distance from the user's position, in the server's unit. */
  readonly distance?: number;
  readonly fields?: readonly LocationField[];
  /** The text for the row of this location, with markup. */
  readonly formattedResponse?: string;
  readonly highlightStyle?: string;
  readonly highlightColor?: string;
}

/** Defines which two `fields` of each location are shown at the end of its row, with their name and dates. */
export interface LocationFigures {
  readonly dataFieldName?: string;
  readonly dataFieldThisId?: number;
  readonly dataFieldPercentId?: number;
  readonly dateRange?: string;
}

interface LocationSearchAnswer extends LocationFigures {
  readonly members?: readonly MapLocation[];
  /** Only sent if the request asks for them with `includeFilters`. */
  readonly filters?: readonly JsonObject[];
  /** The name of the key to which the locations belong, such as "Store". */
  readonly keyName?: string;
  readonly errorMessage?: string;
}

const readLocation = readObject<MapLocation>(
  {
    hostCode: readTextOrNumber,
    name: readTextOrNumber,
    latitude: readNumber,
    longitude: readNumber,
    distance: readNumber,
    fields: readList(
      readObject<LocationField>({ id: readNumber, name: readText, value: readId }, "name"),
    ),
    formattedResponse: readText,
    highlightStyle: readText,
    highlightColor: readText,
  },
  "hostCode",
);

export const readLocationSearchAnswer = readObject<LocationSearchAnswer>({
  members: readList((data) => {
    const location = readLocation(data);
    const hasCoordinates = location?.latitude !== undefined || location?.longitude !== undefined;
    return hasCoordinates ? location : undefined;
  }),
  filters: readList(readJsonObject),
  keyName: readText,
  errorMessage: readText,
  dataFieldName: readText,
  dataFieldThisId: readNumber,
  dataFieldPercentId: readNumber,
  dateRange: readText,
});

/** Returns the name of a location. If there is none, returns its host code in brackets. */
export function locationNameOf({ hostCode, name }: StoredLocation): string {
  return name || `[${hostCode}]`;
}

/** Whether both lists contain the same locations, in any order. */
export function areSameLocations(
  one: readonly StoredLocation[],
  other: readonly StoredLocation[],
): boolean {
  const codes = new Set(other.map(({ hostCode }) => hostCode));
  return one.length === other.length && one.every(({ hostCode }) => codes.has(hostCode));
}
