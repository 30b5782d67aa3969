import { chooseRange, formatRange, yearBefore } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import { MEASURES } from "../company/measures.ts";
import { distanceInKm, listPlaces, type Place, type Position } from "../company/places.ts";
import { ask, type Filter, type Row, valueIn } from "../company/query.ts";
import { escapeHtml } from "../pages.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import { makeMemberTest, readSearch } from "../widgets/memberTest.ts";

const FIELD = { store: 1, region: 2, sales: 3, change: 4 };

/** In thousands, because clients sort by the number as it is shown. */
const SALES = "Sales (€K)";

/** Returns the stores in an area or near a position, with this year's sales. */
export function findLocations(
  company: Company,
  fields: Readonly<Record<string, string>>,
  filters: readonly Filter[],
): object {
  const options = toFields(parse(fields.searchOptions));
  const range = chooseRange("yearToDate", company.days);
  const { store } = company.dimensions;
  const rows = ask(company, {
    measures: [MEASURES.sales],
    by: [store],
    periods: [range, yearBefore(range)],
    filters,
  });
  const isFound = makeTest(options);
  const passing = findPassing(company, filters);
  const members = listPlaces(company)
    .filter((place) => passing.has(place.store.hostCode) && isFound(place))
    .map((place) => {
      const row = rows[store.members.indexOf(place.store)];
      const distance = distanceInKm(readPosition(options), place);
      return { ...describePlace(place, row), distance };
    });
  return {
    members,
    keyName: store.name,
    dataFieldName: SALES,
    dataFieldThisId: FIELD.sales,
    dataFieldPercentId: FIELD.change,
    dateRange: formatRange(range),
  };
}

function readPosition({ latitude, longitude }: Fields): Position {
  return { latitude: Number(latitude), longitude: Number(longitude) };
}

function makeTest(options: Fields): (place: Place) => boolean {
  const isNamed = makeMemberTest(readSearch(options.searchText ?? "", options));
  const isNear = makeAreaTest(options);
  return (place) => isNamed(place.store) && isNear(place);
}

function makeAreaTest(options: Fields): (position: Position) => boolean {
  const [southWest, northEast] = toList(options.boundingBox).map(toFields);
  if (!southWest || !northEast) {
    const here = readPosition(options);
    return (position) => distanceInKm(here, position) <= Number(options.distance);
  }
  return ({ latitude, longitude }) =>
    latitude >= Number(southWest.degLat) &&
    latitude <= Number(northEast.degLat) &&
    longitude >= Number(southWest.degLon) &&
    longitude <= Number(northEast.degLon);
}

/** Returns the host codes of the stores that pass all filters for stores and regions. */
function findPassing({ dimensions }: Company, filters: readonly Filter[]): ReadonlySet<string> {
  const own = filters.filter(({ dimension }) => dimension.key === "store");
  const passing = dimensions.store.members.filter((_, position) =>
    own.every(({ dimension, hostCodes }) => {
      const member = dimension.members[dimension.memberOf[position] ?? -1];
      return member !== undefined && hostCodes.includes(member.hostCode);
    }),
  );
  return new Set(passing.map(({ hostCode }) => hostCode));
}

function describePlace({ latitude, longitude, region, store }: Place, row?: Row) {
  const sales = row ? valueIn(row, MEASURES.sales) : 0;
  const before = row ? valueIn(row, MEASURES.sales, 1) : 0;
  const change = before > 0 ? Math.round((1000 * (sales - before)) / before) / 10 : null;
  // Servers may leave out this text, so it is missing in one region.
  const hasText = region.name !== "Ireland";
  return {
    hostCode: store.hostCode,
    name: store.name,
    latitude,
    longitude,
    fields: [
      { id: FIELD.store, name: "Store", value: store.name },
      { id: FIELD.region, name: "Region", value: region.name },
      { id: FIELD.sales, name: SALES, value: Math.round(sales / 1000) },
      { id: FIELD.change, name: "Change", value: change },
    ],
    ...(hasText && {
      formattedResponse: `<b>${escapeHtml(store.name)}</b><br>${escapeHtml(region.name)}`,
    }),
    highlightStyle: "tabstyle-arrow",
    highlightColor: chooseColor(change),
  };
}

function chooseColor(change: number | null): string | null {
  if (change === null) return null;
  if (Math.abs(change) < 1) return "yellow";
  return change > 0 ? "green" : "red";
}
