import type { CreatedDialog, DialogHolder, OwnWindowSettings } from "./hostPage.ts";

/** Opens one of the page's own dialogs over the one that asks for it, which stays open. */
export function openChildDialog(
  holder: DialogHolder | undefined,
  ...configuration: Parameters<NonNullable<DialogHolder["addDialog"]>>
): void {
  const dialog = holder?.addDialog?.(...configuration);
  if (!holder || !dialog) return;
  globalThis.WebViewer?.custom?.OrvaneUtil?.registerMaskCloseBlocker?.(dialog, holder);
}

/** Makes a window of the page around one of the views. It is out of sight until `showBy`. */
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

/** Has the page ask for another name for an image. Nothing from a page that can't. */
export function askForImageName(image: object): Promise<object | undefined> {
  return new Promise((resolve) => {
    const host = globalThis.EmbeddedViewApi;
    if (host?.spawnRenameImageDialog) {
      host.spawnRenameImageDialog(image, (answers) => resolve(answers?.[0]));
    } else resolve(undefined);
  });
}
