import { observer } from "mobx-react-lite";
import { format } from "../../../shared/text/texts.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { SelectionBar } from "../../../shared/ui/headers/SelectionBar.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { App } from "../../app/App.ts";
import { EntryList } from "../../catalogue/entries/EntryList.tsx";
import { LookSwitch } from "../../catalogue/entries/LookSwitch.tsx";
import { Page } from "../../shell/Page.tsx";
import { useNarrowScreen } from "../../shell/useNarrowScreen.ts";
import { FolderRow } from "./FolderRow.tsx";
import { MovePopupView } from "./MovePopupView.tsx";
import type { SavedDashboards } from "./SavedDashboards.ts";

export const OfflinePage = observer(function OfflinePage({ app }: { app: App }) {
  const { saved } = app.offline;
  const { folder, folders, isLoaded, isUnreadable, load, popup, task } = saved;
  const { texts } = app;
  // Tells the user how to save a dashboard. On a narrow screen, this command is in the menu.
  const wayToSave = `${useNarrowScreen() ? `${texts.MENU}, ` : ""}${texts.SAVE_OFFLINE}`;
  return (
    <Page
      app={app}
      tab="offlineTab"
      itemId="offlineDashboardTitle"
      backId="offlineBackBtn"
      title={texts.OFFLINE_DASHBOARDS}
      // After the user has deleted an empty folder, the focused button is gone. A new `subject` moves the
      // focus to the page.
      subject={folders.length}
      bar={task && <ChoosingBar saved={saved} task={task} />}
      tools={
        task ? <ChoosingButtons saved={saved} task={task} /> : <Tools app={app} saved={saved} />
      }
    >
      {folders.length > 0 && <FolderRow saved={saved} />}
      {folder && <Dashboards app={app} saved={saved} />}
      {isUnreadable && (
        <EmptyState icon="info.svg" text={texts.OFFLINE_STORAGE_UNREADABLE}>
          <Button onPress={() => void load()}>{texts.IDS_BTN_REFRESH_R}</Button>
        </EmptyState>
      )}
      {isLoaded && !isUnreadable && !folder && (
        <EmptyState icon="offlineb.svg" text={texts.NO_OFFLINE_FOLDERS}>
          <p>{format(texts.HOW_TO_SAVE_OFFLINE, wayToSave, texts.OFFLINE)}</p>
        </EmptyState>
      )}
      {popup && <MovePopupView popup={popup} />}
    </Page>
  );
});

type Props = { app: App; saved: SavedDashboards };

const Tools = observer(function Tools({ app, saved }: Props) {
  const { folder, look, setLook } = saved;
  return (
    <>
      {folder && folder.folderData.length > 0 && <Tasks app={app} saved={saved} />}
      <LookSwitch gridId="gridDashboard" listId="listDashboard" look={look} onChange={setLook} />
    </>
  );
});

const Tasks = observer(function Tasks({ app, saved: { startChoosing } }: Props) {
  const { session, texts } = app;
  return (
    <>
      {session.isLoggedIn && (
        <IconButton
          isNamed
          data-item-id="offlineSyncBtnId"
          src="syncg.svg"
          label={texts.SYNC}
          onPress={() => startChoosing("sync")}
        />
      )}
      <IconButton
        isNamed
        data-item-id="offlineMoveBtnId"
        src="ofolderg.svg"
        label={texts.IDS_ST_MOVE_M}
        onPress={() => startChoosing("move")}
      />
      <IconButton
        isNamed
        data-item-id="offlineDeleteBtnId"
        src="trashcang.svg"
        label={texts.DELETE}
        onPress={() => startChoosing("delete")}
      />
    </>
  );
});

type BarProps = { saved: SavedDashboards; task: NonNullable<SavedDashboards["task"]> };

/** On a phone, the buttons are at the bottom of the page, where there is space for longer labels. */
const ChoosingBar = observer(function ChoosingBar({ saved, task }: BarProps) {
  const isNarrow = useNarrowScreen();
  const texts = useTexts();
  return (
    <SelectionBar
      className="page-bar"
      title={texts.OFFLINE_DASHBOARDS}
      hidesTitle
      count={`(${saved.chosen.size})`}
      onBack={saved.stopChoosing}
    >
      {!isNarrow && <ChoosingButtons saved={saved} task={task} />}
    </SelectionBar>
  );
});

const ChoosingButtons = observer(function ChoosingButtons({ saved, task }: BarProps) {
  const { chooseAll, chosen, runTask, stopChoosing } = saved;
  const texts = useTexts();
  // In the toolbar, a primary button would have the same colour as the background.
  const isLeading = useNarrowScreen() && chosen.size > 0;
  const labels = { delete: texts.DELETE, move: texts.IDS_ST_MOVE_M, sync: texts.SYNC };
  return (
    <>
      <Button data-item-id="offlineCloseBtnId" onPress={stopChoosing}>
        {texts.IDS_BTN_CANCEL_L}
      </Button>
      <Button data-item-id="offlineSelectAllBtnId" onPress={chooseAll}>
        {texts.IDS_SELECTALL}
      </Button>
      <Button
        kind={isLeading ? "primary" : "quiet"}
        data-item-id={task === "sync" ? "offlineServerSyncBtnId" : "offlineOkBtnId"}
        disabled={chosen.size === 0}
        onPress={() => void runTask()}
      >
        {labels[task]}
      </Button>
    </>
  );
});

const Dashboards = observer(function Dashboards({ app, saved }: Props) {
  const { chosen, deleteFolder, entries, folder, look, tap, task } = saved;
  const { catalogue, texts } = app;
  return (
    <EntryList
      key={folder?.internalId}
      itemId="offlineDashboardsGridId"
      label={folder?.folderName ?? ""}
      look={look}
      entries={entries}
      chosen={task && chosen}
      empty={
        <EmptyState icon="offlineb.svg" text={texts.NO_SAVED_DASHBOARDS_IN_FOLDER}>
          <Button onPress={() => void deleteFolder()}>{texts.TOUCH_TO_DELETE_FOLDER}</Button>
        </EmptyState>
      }
      onOpen={tap}
      onHold={catalogue.options.open}
    />
  );
});
