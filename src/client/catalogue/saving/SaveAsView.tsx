import { observer } from "mobx-react-lite";
import { type RefObject, useId, useRef } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { CheckBox } from "../../../shared/ui/fields/CheckBox.tsx";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { TextField } from "../../../shared/ui/fields/TextField.tsx";
import { LoadingDots } from "../../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import {
  PanelButtons,
  PanelFields,
  PanelListHeader,
  PanelTabs,
} from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { NamePromptView } from "../../../shared/ui/prompt/NamePromptView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { EntryList } from "../entries/EntryList.tsx";
import { formatPath, isRoot } from "../paths.ts";
import { FolderHeader } from "./FolderHeader.tsx";
import { OfflineButtons, OfflineFolder, OfflineHeader } from "./OfflineTab.tsx";
import type { OverwriteQuestion } from "./OverwriteQuestion.ts";
import type { SaveAs } from "./SaveAs.ts";
import "./save-as.css";

export const SaveAsView = observer(function SaveAsView({ saveAs }: { saveAs: SaveAs }) {
  const { isOfflineTabOpen, panel, newFolderPrompt, overwriteQuestion } = saveAs;
  const texts = useTexts();
  const saveButton = useRef<HTMLButtonElement>(null);
  const nameInput = useRef<HTMLInputElement>(null);
  return (
    <PanelView
      panel={panel}
      label={texts.SAVE_OFFLINE}
      edge="right"
      className="save-dashboard-dialog"
    >
      {() => (
        <>
          {isOfflineTabOpen ? <OfflineHeader saveAs={saveAs} /> : <ServerHeader saveAs={saveAs} />}
          {saveAs.hasServerTab && <Tabs saveAs={saveAs} />}
          <NameField saveAs={saveAs} nameInput={nameInput} />
          {isOfflineTabOpen ? (
            <OfflineFolder saveAs={saveAs} nameInput={nameInput} />
          ) : (
            <ServerFolder saveAs={saveAs} nameInput={nameInput} />
          )}
          <PanelButtons>
            <Button data-item-id="saveCancelButton" className="cancelBtn" onPress={saveAs.cancel}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            {isOfflineTabOpen ? (
              <OfflineButtons saveAs={saveAs} />
            ) : (
              <ServerButtons saveAs={saveAs} saveButton={saveButton} />
            )}
          </PanelButtons>
          {newFolderPrompt && <NamePromptView prompt={newFolderPrompt} />}
          {overwriteQuestion && (
            <OverwriteQuestionView question={overwriteQuestion} target={saveButton.current} />
          )}
        </>
      )}
    </PanelView>
  );
});

type ServerButtonsProps = { saveAs: SaveAs; saveButton: RefObject<HTMLButtonElement | null> };

const ServerButtons = observer(function ServerButtons(props: ServerButtonsProps) {
  const { saveAs, saveButton } = props;
  const { isLoading, canSaveHere } = saveAs.serverPicker;
  const texts = useTexts();
  if (!canSaveHere) return null;
  return (
    <>
      <Button
        data-item-id="newDbFolderBtn"
        disabled={isLoading}
        onPress={saveAs.openNewFolderPrompt}
      >
        {texts.IDS_BTN_NEW_FOLDER_N}
      </Button>
      <Button
        ref={saveButton}
        kind="primary"
        data-item-id="saveButton"
        className="applyBtn"
        disabled={isLoading}
        onPress={() => void saveAs.saveAtServer()}
      >
        {texts.IDS_BTN_SAVE_S}
      </Button>
    </>
  );
});

function Tabs({ saveAs }: { saveAs: SaveAs }) {
  const texts = useTexts();
  return (
    <PanelTabs>
      <Segments
        isFullWidth
        label={texts.SAVE_OFFLINE}
        segments={[
          { value: "offline", text: texts.OFFLINE, itemId: "viewOffline" },
          { value: "online", text: texts.ONLINE, itemId: "viewOnline" },
        ]}
        value={saveAs.isOfflineTabOpen ? "offline" : "online"}
        onChange={saveAs.showTab}
      />
    </PanelTabs>
  );
}

const ServerHeader = observer(function ServerHeader({ saveAs }: { saveAs: SaveAs }) {
  const texts = useTexts();
  const { path } = saveAs.serverPicker;
  if (isRoot(path)) return <FolderHeader title={texts.DASHBOARDS_HOME} />;
  return <FolderHeader title={formatPath(path)} onBack={saveAs.openPreviousFolder} />;
});

type FieldProps = { saveAs: SaveAs; nameInput: RefObject<HTMLInputElement | null> };

const NameField = observer(function NameField({ saveAs, nameInput }: FieldProps) {
  return (
    <PanelListHeader className="save-as-name">
      <TextField
        ref={nameInput}
        label={useTexts().IDS_ST_NAME_2}
        data-item-id="dashboardName"
        value={saveAs.newDashboardName}
        onChange={saveAs.setNewDashboardName}
      />
    </PanelListHeader>
  );
});

const ServerFolder = observer(function ServerFolder({ saveAs, nameInput }: FieldProps) {
  const { failure, folder, isLoading, open } = saveAs.serverPicker;
  const texts = useTexts();
  const empty =
    failure === undefined ? (
      <EmptyState icon="dashboardsb.svg" text={texts.NO_DASHBOARDS} />
    ) : (
      <EmptyState icon="info.svg" text={failure}>
        <Button onPress={() => void open(folder?.path ?? "/")}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    );
  if (isLoading || !folder) return <LoadingFolder />;
  return (
    <EntryList
      itemId="dashboards"
      label={texts.FOLDERS}
      viewMode="list"
      entries={folder.entries}
      highlightedPath={saveAs.dashboardPath}
      emptyState={empty}
      onOpen={(entry) => {
        saveAs.openFolderOrUseName(entry);
        if (!entry.isFolder) nameInput.current?.focus();
      }}
      onLongPress={saveAs.tryOpenEntryMenu}
    />
  );
});

function LoadingFolder() {
  return (
    <div className="save-as-waiting">
      <LoadingDots />
    </div>
  );
}

type QuestionProps = { question: OverwriteQuestion; target: Element | null };

const OverwriteQuestionView = observer(function OverwriteQuestionView({
  question,
  target,
}: QuestionProps) {
  const { carryOverNotes, message, confirmOverwrite, panel, setCarryOverNotes } = question;
  const texts = useTexts();
  const messageId = useId();
  return (
    <PanelView
      panel={panel}
      label={texts.IDS_BTN_SAVE_S}
      describedBy={messageId}
      target={target}
      alignment="bl-tr"
      className="overwriteSave primary-alternate-font-color"
    >
      {() => (
        <>
          <PanelFields>
            <p id={messageId} data-item-id="msg">
              <Markup text={message} />
            </p>
            <CheckBox
              className="kmanCarryOver"
              name="kmanCarryOver"
              data-item-id="kmanCarryOver"
              checked={carryOverNotes}
              onChange={setCarryOverNotes}
            >
              {texts.KMAN_DB_INFO_SAVE_PROMPT_MSG}
            </CheckBox>
          </PanelFields>
          <PanelButtons>
            <Button
              data-item-id="saveCancelButton"
              className="cancelBtn"
              onPress={panel.discardAndClose}
            >
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            <Button
              kind="primary"
              data-item-id="saveButton"
              className="applyBtn"
              onPress={confirmOverwrite}
            >
              {texts.IDS_BTN_SAVE_S}
            </Button>
          </PanelButtons>
        </>
      )}
    </PanelView>
  );
});
