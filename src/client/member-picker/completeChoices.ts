import type { App } from "../app/App.ts";
import type { MemberPicker } from "./MemberPicker.ts";

/**
 * Of a long choice, the server may have listed only some members so far, and the user changes all.
 * False if it does not name the others, of which the user then knows.
 */
export async function completeChoices(
  { mask, messages, texts }: App,
  pickers: readonly MemberPicker[],
): Promise<boolean> {
  const findPartial = () => pickers.filter(({ selection }) => selection.isPartial);
  const partial = findPartial();
  if (partial.length === 0) return true;
  await mask.during(() => Promise.all(partial.map(({ load }) => load())), texts.LOADING);
  const [failed] = findPartial();
  if (failed?.list.failure) void messages.alert("", failed.list.failure);
  return failed === undefined;
}
