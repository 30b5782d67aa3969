import { observer } from "mobx-react-lite";
import { format } from "../../../shared/text/texts.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { SelectionBar } from "../../../shared/ui/headers/SelectionBar.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { App } from "../../app/App.ts";
import { EntryList } from "../../catalogue/entries/EntryList.tsx";
import { ViewModeSwitch } from "../../catalogue/entries/ViewModeSwitch.tsx";
import { Page } from "../../shell/Page.tsx";
import { useIsNarrowScreen } from "../../shell/useIsNarrowScreen.ts";
import { FolderRow } from "./FolderRow.tsx";
import { MovePopupView } from "./MovePopupView.tsx";
import type { OfflineCopies } from "./OfflineCopies.ts";

export const OfflinePage = observer(function OfflinePage({ app }: { app: App }) {
  const { copies } = app.offline;
  const { folder, folders, isLoaded, isStoreUnreadable, loadFolders, movePopup, task } = copies;
  const { texts } = app;
  // The name of the command that saves a dashboard on the device. On a narrow screen, this command is in the
  // menu.
  const saveCommand = `${useIsNarrowScreen() ? `${texts.MENU}, ` : ""}${texts.SAVE_OFFLINE}`;
  return (
    <Page
      app={app}
      tab="offlineTab"
      itemId="offlineDashboardTitle"
      backId="offlineBackBtn"
      title={texts.OFFLINE_DASHBOARDS}
      // When the user has deleted an empty folder, the button that had the focus is gone. A new `subject`
      // moves the focus to the page.
      subject={folders.length}
      toolbar={task && <SelectingBar copies={copies} task={task} />}
      tools={
        task ? (
          <SelectingButtons copies={copies} task={task} />
        ) : (
          <Tools app={app} copies={copies} />
        )
      }
    >
      {folders.length > 0 && <FolderRow copies={copies} />}
      {folder && <Dashboards app={app} copies={copies} />}
      {isStoreUnreadable && (
        <EmptyState icon="info.svg" text={texts.OFFLINE_STORAGE_UNREADABLE}>
          <Button onPress={() => void loadFolders()}>{texts.IDS_BTN_REFRESH_R}</Button>
        </EmptyState>
      )}
      {isLoaded && !isStoreUnreadable && !folder && (
        <EmptyState icon="offlineb.svg" text={texts.NO_OFFLINE_FOLDERS}>
          <p>{format(texts.HOW_TO_SAVE_OFFLINE, saveCommand, texts.OFFLINE)}</p>
        </EmptyState>
      )}
      {movePopup && <MovePopupView popup={movePopup} />}
    </Page>
  );
});

type Props = { app: App; copies: OfflineCopies };

const Tools = observer(function Tools({ app, copies }: Props) {
  const { folder, viewMode, setViewMode } = copies;
  return (
    <>
      {folder && folder.folderData.length > 0 && <TaskButtons app={app} copies={copies} />}
      <ViewModeSwitch
        gridId="gridDashboard"
        listId="listDashboard"
        viewMode={viewMode}
        onChange={setViewMode}
      />
    </>
  );
});

const TaskButtons = observer(function TaskButtons({ app, copies: { startSelecting } }: Props) {
  const { session, texts } = app;
  return (
    <>
      {session.isLoggedIn && (
        <IconButton
          isLabelVisible
          data-item-id="offlineSyncBtnId"
          src="syncg.svg"
          label={texts.SYNC}
          onPress={() => startSelecting("sync")}
        />
      )}
      <IconButton
        isLabelVisible
        data-item-id="offlineMoveBtnId"
        src="ofolderg.svg"
        label={texts.IDS_ST_MOVE_M}
        onPress={() => startSelecting("move")}
      />
      <IconButton
        isLabelVisible
        data-item-id="offlineDeleteBtnId"
        src="trashcang.svg"
        label={texts.DELETE}
        onPress={() => startSelecting("delete")}
      />
    </>
  );
});

type BarProps = { copies: OfflineCopies; task: NonNullable<OfflineCopies["task"]> };

/**
 * The toolbar while the user is selecting dashboards. On a phone, the buttons are at the bottom of the page
 * instead, where there is space for longer labels.
 */
const SelectingBar = observer(function SelectingBar({ copies, task }: BarProps) {
  const isNarrow = useIsNarrowScreen();
  const texts = useTexts();
  return (
    <SelectionBar
      className="page-bar"
      title={texts.OFFLINE_DASHBOARDS}
      isTitleHidden
      count={`(${copies.selectedIds.size})`}
      onBack={copies.stopSelecting}
    >
      {!isNarrow && <SelectingButtons copies={copies} task={task} />}
    </SelectionBar>
  );
});

const SelectingButtons = observer(function SelectingButtons({ copies, task }: BarProps) {
  const { selectAll, selectedIds, runTaskOnSelection, stopSelecting } = copies;
  const texts = useTexts();
  // In the toolbar, a primary button would have the same colour as its background.
  const isPrimary = useIsNarrowScreen() && selectedIds.size > 0;
  const labels = { delete: texts.DELETE, move: texts.IDS_ST_MOVE_M, sync: texts.SYNC };
  return (
    <>
      <Button data-item-id="offlineCloseBtnId" onPress={stopSelecting}>
        {texts.IDS_BTN_CANCEL_L}
      </Button>
      <Button data-item-id="offlineSelectAllBtnId" onPress={selectAll}>
        {texts.IDS_SELECTALL}
      </Button>
      <Button
        kind={isPrimary ? "primary" : "quiet"}
        data-item-id={task === "sync" ? "offlineServerSyncBtnId" : "offlineOkBtnId"}
        disabled={selectedIds.size === 0}
        onPress={() => void runTaskOnSelection()}
      >
        {labels[task]}
      </Button>
    </>
  );
});

const Dashboards = observer(function Dashboards({ app, copies }: Props) {
  const { selectedIds, deleteEmptyFolder, entries, folder, viewMode, openOrSelect, task } = copies;
  const { catalogue, texts } = app;
  return (
    <EntryList
      key={folder?.internalId}
      itemId="offlineDashboardsGridId"
      label={folder?.folderName ?? ""}
      viewMode={viewMode}
      entries={entries}
      selectedIds={task && selectedIds}
      emptyState={
        <EmptyState icon="offlineb.svg" text={texts.NO_SAVED_DASHBOARDS_IN_FOLDER}>
          <Button onPress={() => void deleteEmptyFolder()}>{texts.TOUCH_TO_DELETE_FOLDER}</Button>
        </EmptyState>
      }
      onOpen={openOrSelect}
      onLongPress={catalogue.entryActions.tryOpenMenu}
    />
  );
});
