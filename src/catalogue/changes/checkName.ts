import type { Messages } from "../../ui/Messages.ts";

const FORBIDDEN = /[$&+\\;=@#?/":']/;

/** What is said of names that can't be given. */
export interface NameRefusals {
  readonly forbidden: string;
  readonly empty: string;
}

/** Whether folders and dashboards may have the name. If not, the user is told. */
export function checkName(name: string, refusals: NameRefusals, messages: Messages): boolean {
  const refusal = name === "" ? refusals.empty : FORBIDDEN.test(name) && refusals.forbidden;
  if (refusal) void messages.alert("", refusal);
  return !refusal;
}
