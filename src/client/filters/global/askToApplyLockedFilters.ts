import { observable } from "mobx";
import type { App } from "../../app/App.ts";

/**
 * Asks the user whether the dashboard should open with the locked filters. Returns undefined if the user
 * closes the question, because the dashboard should then not open.
 */
export async function askToApplyLockedFilters(
  app: App,
  signal: AbortSignal,
): Promise<boolean | undefined> {
  const { global } = app.filters;
  const isKnown = global.lockedSet !== undefined && !global.isOutdated;
  if (global.isTurnedOn && !isKnown) await waitWithMask(app, signal, global.load());
  // If the client could not load the locked filters, don't ask the user. The dashboard still opens with them,
  // because the server knows them.
  if (!global.lockedSet) return global.isTurnedOn;
  if (!global.hasEffect) return false;
  if (!app.user.showGlobalFilterPrompt || signal.aborted) return true;

  const { entrance, messages, texts } = app;
  const option = observable({ text: texts.DONT_ASK_ME_AGAIN, isChecked: true });
  const answering = messages.ask("", texts.APPLY_GLOBAL_FILTERS_MESSAGE, messages.noAndYesButtons, {
    className:
      "global-filter-prompt primary-background-color primary-alternate-font-color orvane-confirm orvane-dialog",
    option,
  });
  const { box } = messages;
  // Close the question if the user has gone to another page.
  const close = () => messages.box === box && messages.closeBox();
  signal.addEventListener("abort", close, { once: true });
  const answer = await answering;
  signal.removeEventListener("abort", close);
  if (answer === undefined) return undefined;
  const isWanted = answer === "yes";
  if (!isWanted) await global.turnOff();
  await entrance.userStore.update({ showGlobalFilterPrompt: !option.isChecked });
  return isWanted;
}

/** Waits until the filters have loaded or the signal aborts. Shows the mask for loading dashboards. */
async function waitWithMask(
  app: App,
  signal: AbortSignal,
  loading: Promise<unknown>,
): Promise<void> {
  const left = new Promise((resolve) => signal.addEventListener("abort", resolve, { once: true }));
  await app.mask.showUntil(Promise.race([loading, left]), app.texts.LOADING);
}
