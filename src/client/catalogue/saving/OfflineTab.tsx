import { observer } from "mobx-react-lite";
import type { RefObject } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { EntryList } from "../entries/EntryList.tsx";
import { FolderHeader } from "./FolderHeader.tsx";
import type { SaveAs } from "./SaveAs.ts";

type Props = { saveAs: SaveAs };

/** Shows the name of the open folder on this device, and a button that returns to the list of folders. */
export const OfflineHeader = observer(function OfflineHeader({ saveAs }: Props) {
  const texts = useTexts();
  const { offlinePicker: picker } = saveAs;
  if (!picker?.folder) return <FolderHeader title={texts.OFFLINE_DASHBOARDS} />;
  return <FolderHeader title={picker.folder.folderName} onBack={() => void picker.open()} />;
});

type FolderProps = Props & { nameInput: RefObject<HTMLInputElement | null> };

export const OfflineFolder = observer(function OfflineFolder({ saveAs, nameInput }: FolderProps) {
  const texts = useTexts();
  const { offlinePicker: picker, setNewDashboardName } = saveAs;
  if (!picker) return null;
  const { entries, folder, isLoading, isStoreUnreadable, open } = picker;
  const text = folder ? texts.NO_SAVED_DASHBOARDS_IN_FOLDER : texts.NO_OFFLINE_FOLDERS;
  return (
    <EntryList
      key={folder?.internalId}
      itemId="dashboards"
      label={texts.FOLDERS}
      viewMode="list"
      entries={entries}
      emptyState={
        isStoreUnreadable ? (
          <EmptyState icon="info.svg" text={texts.OFFLINE_STORAGE_UNREADABLE}>
            <Button onPress={() => void open()}>{texts.IDS_BTN_REFRESH_R}</Button>
          </EmptyState>
        ) : (
          !isLoading && <EmptyState icon="offlineb.svg" text={text} />
        )
      }
      onOpen={({ id, isFolder, name }) => {
        if (isFolder) return void open(id);
        setNewDashboardName(name);
        nameInput.current?.focus();
      }}
      onLongPress={saveAs.tryOpenEntryMenu}
    />
  );
});

/**
 * Folders on the device can't contain other folders. Therefore, there is only one button: in the list of
 * folders, it adds a folder, and in a folder, it saves the dashboard.
 */
export const OfflineButtons = observer(function OfflineButtons({ saveAs }: Props) {
  const texts = useTexts();
  const { offlinePicker: picker } = saveAs;
  if (!picker?.folder) {
    const isFirst = picker?.entries.length === 0 && !picker.isLoading && !picker.isStoreUnreadable;
    return (
      <Button
        kind={isFirst ? "primary" : "quiet"}
        data-item-id="newDbFolderBtn"
        onPress={saveAs.openNewFolderPrompt}
      >
        {texts.IDS_BTN_NEW_FOLDER_N}
      </Button>
    );
  }
  return (
    <Button
      kind="primary"
      data-item-id="saveButton"
      className="applyBtn"
      onPress={() => void saveAs.saveOnDevice()}
    >
      {texts.IDS_BTN_SAVE_S}
    </Button>
  );
});
