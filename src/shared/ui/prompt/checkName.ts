import type { Messages } from "../Messages.ts";

const FORBIDDEN = /[$&+\\;=@#?/":']/g;

/** What is said of names that can't be given. */
export interface NameRefusals {
  readonly forbidden: string;
  readonly empty: string;
}

/** Whether something that the server keeps, or a folder, may have the name. If not, the user is told. */
export function checkName(name: string, refusals: NameRefusals, messages: Messages): boolean {
  // Few would suspect an apostrophe, which the name of a dashboard may have brought along.
  const found = [...new Set(name.match(FORBIDDEN))].join(" ");
  if (name !== "" && found === "") return true;
  void messages.alert("", name === "" ? refusals.empty : `${refusals.forbidden}: ${found}`);
  return false;
}
