import type { CreatedDialog, DialogHolder, WindowSettings } from "./hostPage.ts";

/** Opens one of the page's own dialogs over the one that asks for it, which stays open. */
export function openChildDialog(
  holder: DialogHolder | undefined,
  ...[configuration, ...place]: Parameters<DialogHolder["addDialog"]>
): void {
  if (!holder) return;
  const dialog = holder.addDialog(configuration, ...place);
  globalThis.WebViewer?.custom.OrvaneUtil.registerMaskCloseBlocker(dialog, holder);
}

/** Makes a window around one of the views, by its name. It is out of sight until `showBy`. */
export function createDialog(
  view: string,
  properties: object,
  settings: WindowSettings,
): CreatedDialog | undefined {
  return globalThis.EmbeddedDialogCreator?.createEmbeddedDialog(view, properties, settings);
}

/** Has the page ask for another name for an image. Nothing from a page that can't. */
export function askForImageName(image: object): Promise<object | undefined> {
  return new Promise((resolve) => {
    const ask = globalThis.EmbeddedViewApi?.spawnRenameImageDialog;
    if (ask) ask(image, ([answer]) => resolve(answer));
    else resolve(undefined);
  });
}
