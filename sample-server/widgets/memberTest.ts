import type { Member } from "../company/dimensions.ts";
import type { Fields } from "./json.ts";

/** Returns a function that checks whether a member matches the search. An empty text matches all members. */
export function makeSearchTest(search: Fields): (member: Member) => boolean {
  const fold = (text: string) => (search.isCaseSensitive === true ? text : text.toLowerCase());
  const wantedText = fold(String(search.searchText ?? ""));
  return ({ hostCode, name }) => {
    const text = fold(search.descFieldId === 0 ? hostCode : name);
    return search.isBeginsWith === true ? text.startsWith(wantedText) : text.includes(wantedText);
  };
}

/** Converts separate form fields into the format that `makeSearchTest` needs. */
export function readMemberSearch(searchText: unknown, options: Fields): Fields {
  const isSet = (name: string) => String(options[name]) === "true";
  return {
    searchText,
    descFieldId: isSet("isHostCodeSearch") ? 0 : 1,
    isBeginsWith: isSet("isBeginsWith"),
    isCaseSensitive: isSet("isCaseSensitive"),
  };
}
