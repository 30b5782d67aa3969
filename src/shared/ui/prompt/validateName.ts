import type { Messages } from "../Messages.ts";

const FORBIDDEN_CHARACTERS = /[$&+\\;=@#?/":']/g;

/** The messages for names that are not allowed. */
export interface NameErrors {
  readonly forbidden: string;
  readonly empty: string;
}

/** Returns whether the name is allowed. If not, shows a message. */
export function validateName(name: string, errors: NameErrors, messages: Messages): boolean {
  // Show the forbidden characters. Few users would suspect an apostrophe, which may come from the name of a
  // dashboard.
  const foundCharacters = [...new Set(name.match(FORBIDDEN_CHARACTERS))].join(" ");
  if (name !== "" && foundCharacters === "") return true;
  void messages.alert("", name === "" ? errors.empty : `${errors.forbidden}: ${foundCharacters}`);
  return false;
}
