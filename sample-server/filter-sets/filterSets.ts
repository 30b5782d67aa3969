import type { User } from "../dataSets.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "../routing.ts";
import type { Session } from "../ServerState.ts";
import { readHostCodes } from "../widgets/drills/selections.ts";
import { parseJson, toFields } from "../widgets/json.ts";
import {
  NO_SELECTIONS,
  readStoredSelections,
  type StoredSelections,
  storeGlobalFilter,
} from "./storedSelections.ts";

export interface FilterSet {
  readonly id: number;
  readonly name: string;
  readonly selections: StoredSelections;
}

export const filterSets: SignedInRoutes = {
  "filter/save": save,
  "filter/load": load,
  "filter/rename": rename,
  "filter/delete": remove,
};

/** Without `privateCollections`, clients expect only the names. */
export function describeFilterSets({ dataSet, user }: Pick<Session, "dataSet" | "user">): unknown {
  const names = user.filterSets.map(({ name }) => name);
  if (!dataSet.features.privateCollections) return names;
  const sets = user.filterSets.map(({ id, name }) => ({ id, name, date: "", equiv: "" }));
  return { sets, setNames: names };
}

function save(call: SignedInCall): unknown {
  const { fields, session } = call;
  const { user } = session;
  const { filterSetSelections, excludeMap: excluded, date, equiv } = fields;
  const selections = readStoredSelections(
    filterSetSelections === undefined
      ? { ...readWhole(fields.selections), excluded }
      : { dimensions: filterSetSelections, excluded, date, equiv },
  );
  if (fields.isGlobal) {
    storeGlobalFilter(call, selections);
    return {};
  }
  const name = (fields.filterSetName ?? "").trim();
  if (name === "") return refuse(400, "A filter set needs a name.");
  const before = find(user, name, fields.filterSetId);
  if (!before && find(user, name)) return refuse(400, "duplicate");
  const set = { id: before?.id ?? nextId(user), name, selections };
  user.filterSets = [...user.filterSets.filter((other) => other !== before), set];
  return { id: set.id };
}

/** Without `globalFilterSets`, clients send all selections in one field. */
function readWhole(selections: string | undefined) {
  const { dimension, date = "", equiv = "" } = toFields(parseJson(selections));
  return { dimensions: JSON.stringify(dimension), date: String(date), equiv: String(equiv) };
}

function load({ session, fields }: SignedInCall): unknown {
  const set = find(session.user, fields.filterSetName, fields.filterSetId);
  if (!set) return refuse(404, "This filter set no longer exists.");
  const { dateSelection, equivSelection, ...selections } = set.selections;
  if (session.dataSet.features.privateCollections) {
    // If the set has no dates, the field must be missing.
    return { ...selections, equivSelection, ...(dateSelection && { dateSelection }) };
  }
  const dimension = Object.entries(selections.dimensionSelections).map(([key, members]) => [
    key,
    readHostCodes(members),
  ]);
  return {
    selections: {
      dimension: Object.fromEntries(dimension),
      equiv: equivSelection,
      ...(dateSelection && { date: dateSelection }),
    },
    excludeMap: selections.excludeMap,
  };
}

function rename({ session, fields }: SignedInCall): unknown {
  const { user } = session;
  const set = find(user, fields.filterSetName, fields.filterSetId);
  if (!set) return refuse(404, "This filter set no longer exists.");
  const name = (fields.newFilterSetName ?? "").trim();
  const existing = find(user, name);
  const isNameTaken = existing !== undefined && existing !== set;
  if (isNameTaken && fields.isReplace !== "true") return refuse(400, "duplicate");
  user.filterSets = user.filterSets
    .filter((other) => !isNameTaken || other !== existing)
    .map((other) => (other === set ? { ...set, name } : other));
  return {};
}

function remove({ session, fields }: SignedInCall): unknown {
  const { user } = session;
  const set = find(user, fields.deletedFilterSetName, fields.deletedFilterSetId);
  if (!set) return refuse(404, "This filter set no longer exists.");
  user.filterSets = user.filterSets.filter((other) => other !== set);
  return {};
}

/** Finds a set by its id. Without an id, finds it by its name, and ignores case. */
function find({ filterSets }: User, name = "", id = "-1"): FilterSet | undefined {
  if (Number(id) >= 0) return filterSets.find((set) => set.id === Number(id));
  return filterSets.find((set) => set.name.toLowerCase() === name.trim().toLowerCase());
}

function nextId({ filterSets }: User): number {
  return Math.max(0, ...filterSets.map(({ id }) => id)) + 1;
}

/** Creates filter sets from members, which are listed by the two ids of their dimension, such as "1 1". */
export function makeFilterSets(sets: Readonly<Record<string, object>>): FilterSet[] {
  return Object.entries(sets).map(([name, dimensions], index) => ({
    id: index + 1,
    name,
    selections: readStoredSelections({ ...NO_SELECTIONS, dimensions: JSON.stringify(dimensions) }),
  }));
}
