import type { DialogHolder } from "./hostPage.ts";

/** Opens one of the page's own dialogs over the one that asks for it, which stays open. */
export function openChildDialog(
  holder: DialogHolder | undefined,
  ...[configuration, ...place]: Parameters<DialogHolder["addDialog"]>
): void {
  if (!holder) return;
  const dialog = holder.addDialog(configuration, ...place);
  globalThis.WebViewer?.custom.OrvaneUtil.registerMaskCloseBlocker(dialog, holder);
}

/** The dashboard's own panel, and what it says of itself and its user. */
export function mainPanel() {
  return globalThis.References?.getMainPanel();
}

export function isInMode(flag: "isEditing" | "isBuilder" | "isAdvancedViewer"): boolean {
  return mainPanel()?.getViewModel().get(flag) === true;
}
