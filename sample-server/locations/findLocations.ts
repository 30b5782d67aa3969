import { formatRange, resolveDateChoice, shiftOneYearBack } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import { MEASURES } from "../company/measures.ts";
import { calculateMeasure, type FigureRow, type Filter, queryFigures } from "../company/query.ts";
import {
  distanceInKm,
  listStoreLocations,
  type Position,
  type StoreLocation,
} from "../company/storeLocations.ts";
import { escapeHtml } from "../pages.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { makeSearchTest, readMemberSearch } from "../widgets/memberTest.ts";

const FIELD = { store: 1, region: 2, sales: 3, change: 4 };

/** In thousands, because clients sort by the number as it is shown. */
const SALES = "Sales (€K)";

/** Returns the stores in an area or near a position, with this year's sales. */
export function findLocations(
  company: Company,
  fields: Readonly<Record<string, string>>,
  filters: readonly Filter[],
): object {
  const options = toFields(parseJson(fields.searchOptions));
  const range = resolveDateChoice("yearToDate", company.days);
  const { store } = company.dimensions;
  const rows = queryFigures(company, {
    measures: [MEASURES.sales],
    by: [store],
    periods: [range, shiftOneYearBack(range)],
    filters,
  });
  const isFound = makeLocationTest(options);
  const filteredStores = findFilteredStores(company, filters);
  const members = listStoreLocations(company)
    .filter((place) => filteredStores.has(place.store.hostCode) && isFound(place))
    .map((place) => {
      const row = rows[store.members.indexOf(place.store)];
      const distance = distanceInKm(readPosition(options), place);
      return { ...describeLocation(place, row), distance };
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

function makeLocationTest(options: Fields): (location: StoreLocation) => boolean {
  const isNamed = makeSearchTest(readMemberSearch(options.searchText ?? "", options));
  const isNear = makeAreaTest(options);
  return (place) => isNamed(place.store) && isNear(place);
}

function makeAreaTest(options: Fields): (position: Position) => boolean {
  const [southWest, northEast] = toList(options.boundingBox).map(toFields);
  if (!southWest || !northEast) {
    const center = readPosition(options);
    return (position) => distanceInKm(center, position) <= Number(options.distance);
  }
  return ({ latitude, longitude }) =>
    latitude >= Number(southWest.degLat) &&
    latitude <= Number(northEast.degLat) &&
    longitude >= Number(southWest.degLon) &&
    longitude <= Number(northEast.degLon);
}

/** Returns the host codes of the stores that pass all filters for stores and regions. */
function findFilteredStores(
  { dimensions }: Company,
  filters: readonly Filter[],
): ReadonlySet<string> {
  const own = filters.filter(({ dimension }) => dimension.key === "store");
  const stores = dimensions.store.members.filter((_, position) =>
    own.every(({ dimension, hostCodes }) => {
      const member = dimension.members[dimension.memberOf[position] ?? -1];
      return member !== undefined && hostCodes.includes(member.hostCode);
    }),
  );
  return new Set(stores.map(({ hostCode }) => hostCode));
}

function describeLocation({ latitude, longitude, region, store }: StoreLocation, row?: FigureRow) {
  const sales = row ? calculateMeasure(row, MEASURES.sales) : 0;
  const before = row ? calculateMeasure(row, MEASURES.sales, 1) : 0;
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
