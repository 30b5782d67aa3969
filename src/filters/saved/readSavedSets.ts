import { type Reader, readList, readNumber, readObject, readText } from "../../core/readers.ts";

/** Selections that the user has kept under a name. */
export interface SavedSet {
  /** Older servers know a set by its name alone. */
  readonly id?: number;
  readonly name: string;
}

const readSet: Reader<SavedSet> = (given) => {
  const name = readText(given);
  return name === undefined
    ? readObject<SavedSet>({ id: readId, name: readText }, "name")(given)
    : { name };
};
const readSets = readList(readSet);
const readNamedSets = readObject({ sets: readSets, setNames: readSets });

/** The server gives a plain list of names, or sets with their ids. */
export const readSavedSets: Reader<readonly SavedSet[]> = (given) => {
  const { sets, setNames } = readNamedSets(given) ?? {};
  return readSets(given) ?? sets ?? setNames;
};

function readId(given: unknown): number | undefined {
  const id = readNumber(given) ?? Number.parseInt(readText(given) ?? "", 10);
  return Number.isNaN(id) ? undefined : id;
}
