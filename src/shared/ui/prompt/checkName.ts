import type { Messages } from "../Messages.ts";

const FORBIDDEN = /[$&+\\;=@#?/":']/g;

/** The messages for names that are not allowed. */
export interface NameErrors {
  readonly forbidden: string;
  readonly empty: string;
}

/** Returns whether the name is allowed. If not, shows a message. */
export function checkName(name: string, refusals: NameErrors, messages: Messages): boolean {
  // Show the forbidden characters. Few users would suspect an apostrophe, which may come from the name of a
  // dashboard.
  const found = [...new Set(name.match(FORBIDDEN))].join(" ");
  if (name !== "" && found === "") return true;
  void messages.alert("", name === "" ? refusals.empty : `${refusals.forbidden}: ${found}`);
  return false;
}
