import type { Member } from "../company/dimensions.ts";
import type { Fields } from "./json.ts";

/** Whether a member is one that a client searches for. An empty text finds all. */
export function makeMemberTest(search: Fields): (member: Member) => boolean {
  const fold = (text: string) => (search.isCaseSensitive === true ? text : text.toLowerCase());
  const wanted = fold(String(search.searchText ?? ""));
  return ({ hostCode, name }) => {
    const text = fold(search.descFieldId === 0 ? hostCode : name);
    return search.isBeginsWith === true ? text.startsWith(wanted) : text.includes(wanted);
  };
}

/** The same search, as requests put it that have no field of their own for it. */
export function readSearch(text: unknown, how: Fields): Fields {
  const isSet = (name: string) => String(how[name]) === "true";
  return {
    searchText: text,
    descFieldId: isSet("isHostCodeSearch") ? 0 : 1,
    isBeginsWith: isSet("isBeginsWith"),
    isCaseSensitive: isSet("isCaseSensitive"),
  };
}
