import {
  type Reader,
  readAmount,
  readList,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";

/** Selections that the user has kept under a name. */
export interface SavedSet {
  /** Missing without `privateCollections`, and for a set that was just kept (strict: `fixed`). */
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
const readNamedSets = readObject({ sets: readSets });

/** Without `privateCollections`, names are all that is told of sets. */
export const readSavedSets: Reader<readonly SavedSet[]> = (given) =>
  readSets(given) ?? readNamedSets(given)?.sets;

/** What is told of a set that was just kept, which can be nothing at all (strict: `fixed`). */
export function readAnsweredId(answer: unknown): Pick<SavedSet, "id"> {
  return readObject<Pick<SavedSet, "id">>({ id: readId })(answer) ?? {};
}

/** Names differ by more than capitals and the blanks around them. */
export function isSameName(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase();
}

function readId(given: unknown): number | undefined {
  const id = readAmount(given) ?? Number.parseInt(readText(given) ?? "", 10);
  return Number.isNaN(id) ? undefined : id;
}
