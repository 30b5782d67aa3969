import type { Messages } from "../../../ui/Messages.ts";

const INVALID = /[$&+\\;=@#?/":']/;

/** Tells the user what is wrong with a name. Blanks are as good as any letter. */
export function validateName(
  messages: Messages,
  name: string,
  texts: { readonly blank: string; readonly invalid: string },
): boolean {
  if (name !== "" && !INVALID.test(name)) return true;
  void messages.alert("", name === "" ? texts.blank : texts.invalid);
  return false;
}
