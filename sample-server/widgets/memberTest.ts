import type { Member } from "../company/dimensions.ts";
import type { Fields } from "./json.ts";

/** Returns a function that checks whether a member matches the search. An empty text matches all members. */
export function makeMemberTest(search: Fields): (member: Member) => boolean {
  const fold = (text: string) => (search.isCaseSensitive === true ? text : text.toLowerCase());
  const wanted = fold(String(search.searchText ?? ""));
  return ({ hostCode, name }) => {
    const text = fold(search.descFieldId === 0 ? hostCode : name);
    return search.isBeginsWith === true ? text.startsWith(wanted) : text.includes(wanted);
  };
}

/** Converts separate form fields into the format that `makeSearchTest` needs. */
export function readSearch(text: unknown, how: Fields): Fields {
  const isSet = (name: string) => String(how[name]) === "true";
  return {
    searchText: text,
    descFieldId: isSet("isHostCodeSearch") ? 0 : 1,
    isBeginsWith: isSet("isBeginsWith"),
    isCaseSensitive: isSet("isCaseSensitive"),
  };
}
