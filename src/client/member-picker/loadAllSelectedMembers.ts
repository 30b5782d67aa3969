import type { App } from "../app/App.ts";
import type { MemberPicker } from "./MemberPicker.ts";

/**
 * Loads the selected members that the server has not listed yet, because a changed selection must be sent as
 * a whole. If that fails, shows a message and returns false.
 */
export async function loadAllSelectedMembers(
  { mask, messages, texts }: App,
  pickers: readonly MemberPicker[],
): Promise<boolean> {
  const findPartial = () => pickers.filter(({ selection }) => selection.isPartial);
  const partial = findPartial();
  if (partial.length === 0) return true;
  await mask.runCancellable(() => Promise.all(partial.map(({ load }) => load())), texts.LOADING);
  const [failed] = findPartial();
  if (failed?.list.failureMessage) void messages.alert("", failed.list.failureMessage);
  return failed === undefined;
}
