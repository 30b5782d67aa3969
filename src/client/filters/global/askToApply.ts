import { observable } from "mobx";
import type { App } from "../../app/App.ts";

/**
 * Whether a dashboard is to open with the filters that are locked for all. Undefined if the user
 * dismisses the question: then he or she does not want the dashboard now.
 */
export async function askToApply(app: App, signal: AbortSignal): Promise<boolean | undefined> {
  const { global } = app.filters;
  const isKnown = global.set !== undefined && !global.isOutdated;
  if (global.isInUse && !isKnown) await waitFor(app, signal, global.load());
  // A failure keeps no dashboard from opening, and the server knows what is locked.
  if (!global.set) return global.isInUse;
  if (!global.hasEffect) return false;
  if (!app.user.showGlobalFilterPrompt || signal.aborted) return true;

  const { entrance, messages, texts } = app;
  const option = observable({ text: texts.DONT_ASK_ME_AGAIN, isChecked: true });
  const answering = messages.ask("", texts.APPLY_GLOBAL_FILTERS_MESSAGE, messages.noAndYes, {
    className:
      "global-filter-prompt primary-background-color primary-alternate-font-color orvane-confirm orvane-dialog",
    option,
  });
  const { box } = messages;
  // Nobody waits for the dashboard any more.
  const close = () => messages.box === box && messages.closeBox();
  signal.addEventListener("abort", close, { once: true });
  const answer = await answering;
  signal.removeEventListener("abort", close);
  if (answer === undefined) return undefined;
  const isWanted = answer === "yes";
  if (!isWanted) await global.turnOff();
  await entrance.store.keep({ showGlobalFilterPrompt: !option.isChecked });
  return isWanted;
}

/** Under the mask that the dashboard would have. */
async function waitFor(app: App, signal: AbortSignal, loading: Promise<unknown>): Promise<void> {
  const left = new Promise((resolve) => signal.addEventListener("abort", resolve, { once: true }));
  await app.mask.until(Promise.race([loading, left]), app.texts.LOADING);
}
