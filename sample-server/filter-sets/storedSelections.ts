import {
  addCollectionMembers,
  findCollection,
  listCollectionKeys,
  parseCollectionKey,
} from "../collections/collectionKeys.ts";
import type { ReceivedRequest } from "../requests.ts";
import type { SignedInCall } from "../routing.ts";
import type { ServerState } from "../ServerState.ts";
import { readDimension } from "../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";

/** Filters that a user has stored, in the format of the server's answers. */
export interface StoredSelections {
  /** The members, by the two ids of their dimension, such as "1 -1". */
  readonly dimensionSelections: Fields;
  readonly excludeMap: Fields;
  readonly dateSelection: string;
  readonly equivSelection: string;
}

/** All fields are required, so that code that reads a request can't forget one. */
interface SentSelections {
  readonly dimensions: string | undefined;
  readonly excluded: string | undefined;
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const NO_SELECTIONS: SentSelections = {
  dimensions: undefined,
  excluded: undefined,
  date: undefined,
  equiv: undefined,
};

/** Clients send each member as a JSON text inside the JSON text of all members. */
export function readStoredSelections(sent: SentSelections): StoredSelections {
  const dimensions = Object.entries(toFields(parseJson(sent.dimensions)));
  const { date = "", equiv = "" } = sent;
  return {
    dimensionSelections: Object.fromEntries(
      dimensions.map(([key, members]) => [
        key,
        toList(members).map((member) => (typeof member === "string" ? parseJson(member) : member)),
      ]),
    ),
    excludeMap: toFields(parseJson(sent.excluded)),
    dateSelection: date,
    equivSelection: equiv,
  };
}

/**
 * Stores the filters that the user has locked for all dashboards. Adds whether collections exclude their
 * members, because the client may not know that yet.
 */
export function storeGlobalFilter(call: SignedInCall, locked: StoredSelections): void {
  const { fields, session, state } = call;
  const { dimensionSelections: dimension, excludeMap: isExcluded } = locked;
  const knownKeys = listCollectionKeys(
    parseJson(state.openDashboards.get(fields.sid ?? "")?.fields.workspaceFilters),
  );
  const filled = addCollectionMembers(
    state.collections,
    [],
    JSON.stringify({ dimension, isExcluded }),
    knownKeys,
  );
  const excludeMap = toFields(toFields(parseJson(filled)).isExcluded);
  session.user.globalFilter = { ...locked, excludeMap };
}

/**
 * Reads the filters that are locked for all dashboards. Clients send them when the user applies the filters
 * of one dashboard.
 */
export function readGlobalFilter(fields: ReceivedRequest["fields"]): StoredSelections | undefined {
  if (fields.subAction !== "applyFilters" || !fields.globalFilterSetDimensions) return undefined;
  return readStoredSelections({
    dimensions: fields.globalFilterSetDimensions,
    excluded: fields.globalFilterExcludeMap,
    date: fields.globalFilterSetDate,
    equiv: fields.globalFilterSetEquiv,
  });
}

/**
 * Adds the locked filters to a request, as if the user had chosen them in the dashboard. Filters that the
 * request already contains have priority.
 */
export function addGlobalFilter(
  fields: ReceivedRequest["fields"],
  globalFilter: StoredSelections,
): ReceivedRequest["fields"] {
  const { dimensionSelections, excludeMap, dateSelection, equivSelection } = globalFilter;
  const ownSelections = toFields(parseJson(fields.workspaceFilters));
  const ownMembers = toFields(ownSelections.dimension);
  // A saved dashboard also contains empty filters. These must not replace locked ones.
  const isNotFiltered = ([key]: [string, unknown]) => [ownMembers[key] ?? []].flat().length === 0;
  const pickNotFiltered = (locked: object) =>
    Object.fromEntries(Object.entries(locked).filter(isNotFiltered));
  const selections = {
    date: dateSelection,
    equiv: equivSelection,
    ...ownSelections,
    dimension: { ...ownMembers, ...pickNotFiltered(dimensionSelections) },
    isExcluded: { ...toFields(ownSelections.isExcluded), ...pickNotFiltered(excludeMap) },
  };
  return { ...fields, workspaceFilters: JSON.stringify(selections) };
}

/** Returns the names of the dimensions and collections in these selections, by their keys. */
export function listDimensionNames(
  { collections, company }: Pick<ServerState, "collections" | "company">,
  { dimensionSelections }: StoredSelections,
) {
  const names = Object.keys(dimensionSelections).map((key) => {
    const [keyId, dimId] = key.split(" ").map(Number);
    const keyDimName =
      readDimension(company, parseCollectionKey(key) ?? { keyId, dimId })?.name ?? key;
    return [key, { keyDimName, collectionDisplayText: findCollection(collections, key)?.name }];
  });
  return Object.fromEntries(names);
}
