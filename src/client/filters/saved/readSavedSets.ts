import {
  type Reader,
  readList,
  readNumber,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";

/** A set of filters that the user has saved. Its selections are loaded when it is applied. */
export interface SavedFilterSet {
  /**
   * Missing on servers without `privateCollections`. Some other servers don't send it for a set that was just
   * saved (strict: `fixedAnswers`).
   */
  readonly id?: number;
  readonly name: string;
}

const readSet: Reader<SavedFilterSet> = (data) => {
  const name = readText(data);
  return name === undefined
    ? readObject<SavedFilterSet>({ id: readId, name: readText }, "name")(data)
    : { name };
};
const readSets = readList(readSet);
const readNamedSets = readObject({ sets: readSets });

/** Servers without `privateCollections` only send the names of the sets. */
export const readSavedSets: Reader<readonly SavedFilterSet[]> = (data) =>
  readSets(data) ?? readNamedSets(data)?.sets;

/** Reads the id of a set that was just saved. Some servers don't send it (strict: `fixedAnswers`). */
export function readSavedSetId(answer: unknown): Pick<SavedFilterSet, "id"> {
  return readObject<Pick<SavedFilterSet, "id">>({ id: readId })(answer) ?? {};
}

/** Ignores capitals, and spaces around the names. */
export function isSameSetName(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase();
}

function readId(data: unknown): number | undefined {
  const id = readNumber(data) ?? Number.parseInt(readText(data) ?? "", 10);
  return Number.isNaN(id) ? undefined : id;
}
