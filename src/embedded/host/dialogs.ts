import type { CreatedDialog, DialogHolder, OwnWindowSettings } from "./hostPage.ts";

/** Opens one of the host page's own dialogs above the given window, which stays open. */
export function openChildDialog(
  holder: DialogHolder | undefined,
  ...configuration: Parameters<NonNullable<DialogHolder["addDialog"]>>
): void {
  const dialog = holder?.addDialog?.(...configuration);
  if (!holder || !dialog) return;
  globalThis.WebViewer?.custom?.OrvaneUtil?.registerMaskCloseBlocker?.(dialog, holder);
}

/** Creates a window of the host page that shows one of the views. It is hidden until `showBy` is called. */
export function createDialog(
  view: keyof typeof globalThis.EmbeddedViews.dialogs,
  properties: object,
  settings: OwnWindowSettings,
): CreatedDialog | undefined {
  const { dialogs } = globalThis.EmbeddedViews;
  return globalThis.EmbeddedDialogCreator?.createEmbeddedDialog?.(
    dialogs[view],
    properties,
    settings,
  );
}

/**
 * Lets the host page ask the user for another name for an image. Returns undefined if the page can't do so.
 */
export function askForNewImageName(image: object): Promise<object | undefined> {
  return new Promise((resolve) => {
    const host = globalThis.EmbeddedViewApi;
    if (host?.spawnRenameImageDialog) {
      host.spawnRenameImageDialog(image, (answers) => resolve(answers?.[0]));
    } else resolve(undefined);
  });
}
