import type { App } from "../../app/App.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { ToolbarItem } from "../toolbar/listToolbarItems.ts";

/** Returns the button that opens the editor. Undefined if the user can't change the layout. */
export function createEditToolbarItem(app: App, dashboard: Dashboard): ToolbarItem | undefined {
  if (!dashboard.canEditLayout) return undefined;
  const { startEditing } = dashboard.editor;
  return {
    itemId: "editButton",
    icon: "editg.svg",
    text: app.texts.IDS_EDIT,
    onPress: () => void startEditing(),
  };
}

/** Returns the buttons for the current state of the editor. */
export function listEditorToolbarItems(
  { texts }: App,
  { editor }: Dashboard,
): readonly ToolbarItem[] {
  const {
    applyWizardToDraft,
    cancelEditing,
    closeWizard,
    openWizard,
    showPreview,
    closePreview,
    saveLayout,
    state,
    wizard,
  } = editor;
  const cancelItem = {
    itemId: "layoutCancelBtn",
    text: texts.IDS_BTN_CANCEL_L,
    onPress: wizard ? closeWizard : () => void cancelEditing(),
  };
  if (wizard) {
    return [
      {
        itemId: "wizardOkBtnId",
        text: texts.IDS_BTN_OK_O,
        isMain: true,
        onPress: applyWizardToDraft,
      },
      cancelItem,
    ];
  }
  const saveItem = {
    itemId: "layoutSaveBtnId",
    text: texts.IDS_BTN_SAVE_S,
    isMain: true,
    onPress: () => void saveLayout(),
  };
  if (state === "preview") {
    return [saveItem, { itemId: "previewOkBtn", text: texts.IDS_BTN_OK_O, onPress: closePreview }];
  }
  return [
    { itemId: "layoutPreviewBtnId", text: texts.IDS_BTN_PREVIEW_P, onPress: showPreview },
    { itemId: "changeLayoutBtn", text: texts.CHANGE_LAYOUT, onPress: openWizard },
    saveItem,
    cancelItem,
  ];
}
