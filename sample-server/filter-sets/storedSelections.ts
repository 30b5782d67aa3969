import { fillIn, findCollection, listTold, readIndex } from "../collections/indexes.ts";
import type { ReceivedRequest } from "../requests.ts";
import type { SignedInCall } from "../routing.ts";
import type { ServerState } from "../ServerState.ts";
import { readDimension } from "../widgets/drills/selections.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";

/** What a user has chosen in filters and wants to keep, in the form of the answers about it. */
export interface StoredSelections {
  /** By the two ids of a dimension, its members. */
  readonly dimensionSelections: Fields;
  readonly excludeMap: Fields;
  readonly dateSelection: string;
  readonly equivSelection: string;
}

/** Whoever reads a request names each part, so that none is forgotten. */
interface Sent {
  readonly dimensions: string | undefined;
  readonly excluded: string | undefined;
  readonly date: string | undefined;
  readonly equiv: string | undefined;
}

export const NOTHING_SENT: Sent = {
  dimensions: undefined,
  excluded: undefined,
  date: undefined,
  equiv: undefined,
};

/** Each member comes as a JSON text within the JSON text for all. */
export function readStoredSelections(sent: Sent): StoredSelections {
  const dimensions = Object.entries(toFields(parse(sent.dimensions)));
  const { date = "", equiv = "" } = sent;
  return {
    dimensionSelections: Object.fromEntries(
      dimensions.map(([key, members]) => [
        key,
        toList(members).map((member) => (typeof member === "string" ? parse(member) : member)),
      ]),
    ),
    excludeMap: toFields(parse(sent.excluded)),
    dateSelection: date,
    equivSelection: equiv,
  };
}

/**
 * What is locked for all dashboards is kept with what its client can't know yet: whether collections
 * leave their members out.
 */
export function keepGlobalFilter(call: SignedInCall, locked: StoredSelections): void {
  const { fields, session, state } = call;
  const { dimensionSelections: dimension, excludeMap: isExcluded } = locked;
  const told = listTold(parse(state.opened.get(fields.sid ?? "")?.fields.workspaceFilters));
  const filled = fillIn(state.collections, [], JSON.stringify({ dimension, isExcluded }), told);
  const excludeMap = toFields(toFields(parse(filled)).isExcluded);
  session.user.globalFilter = { ...locked, excludeMap };
}

/** What is locked for all dashboards comes along as the filters of one are applied. */
export function readGlobalFilter(fields: ReceivedRequest["fields"]): StoredSelections | undefined {
  if (fields.subAction !== "applyFilters" || !fields.globalFilterSetDimensions) return undefined;
  return readStoredSelections({
    dimensions: fields.globalFilterSetDimensions,
    excluded: fields.globalFilterExcludeMap,
    date: fields.globalFilterSetDate,
    equiv: fields.globalFilterSetEquiv,
  });
}

/** Opens a dashboard with them, as if its user had chosen them there; what comes along holds first. */
export function addGlobalFilter(
  fields: ReceivedRequest["fields"],
  globalFilter: StoredSelections,
): ReceivedRequest["fields"] {
  const { dimensionSelections, excludeMap, dateSelection, equivSelection } = globalFilter;
  const given = toFields(parse(fields.workspaceFilters));
  const told = toFields(given.dimension);
  // A saved dashboard also names the filters that let all pass: these say nothing against a locked one.
  const isFree = ([key]: [string, unknown]) => [told[key] ?? []].flat().length === 0;
  const pickFree = (locked: object) => Object.fromEntries(Object.entries(locked).filter(isFree));
  const selections = {
    date: dateSelection,
    equiv: equivSelection,
    ...given,
    dimension: { ...told, ...pickFree(dimensionSelections) },
    isExcluded: { ...toFields(given.isExcluded), ...pickFree(excludeMap) },
  };
  return { ...fields, workspaceFilters: JSON.stringify(selections) };
}

/** What people call the dimensions that such selections name by their ids. */
export function nameDimensions(
  { collections, company }: Pick<ServerState, "collections" | "company">,
  { dimensionSelections }: StoredSelections,
) {
  const names = Object.keys(dimensionSelections).map((key) => {
    const [keyId, dimId] = key.split(" ").map(Number);
    const keyDimName = readDimension(company, readIndex(key) ?? { keyId, dimId })?.name ?? key;
    return [key, { keyDimName, collectionDisplayText: findCollection(collections, key)?.name }];
  });
  return Object.fromEntries(names);
}
