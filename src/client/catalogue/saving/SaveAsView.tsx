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
  PanelBar,
  PanelFields,
  PanelTabs,
  PanelTop,
} from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { NamePromptView } from "../../../shared/ui/prompt/NamePromptView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { App } from "../../app/App.ts";
import { EntryList } from "../entries/EntryList.tsx";
import { describePath, isRoot } from "../paths.ts";
import { FolderHeader } from "./FolderHeader.tsx";
import { OfflineButtons, OfflineFolder, OfflineHeader } from "./OfflineTab.tsx";
import type { OverwriteQuestion } from "./OverwriteQuestion.ts";
import type { SaveAs } from "./SaveAs.ts";
import "./save-as.css";

type Props = { app: App; saving: SaveAs };

export const SaveAsView = observer(function SaveAsView({ app }: { app: App }) {
  const { saving } = app.catalogue;
  return saving && <SavePanel app={app} saving={saving} />;
});

const SavePanel = observer(function SavePanel({ app, saving }: Props) {
  const { isOfflineMode, panel, prompt, question } = saving;
  const texts = useTexts();
  const saveButton = useRef<HTMLButtonElement>(null);
  const field = useRef<HTMLInputElement>(null);
  return (
    <PanelView
      panel={panel}
      label={texts.SAVE_OFFLINE}
      edge="right"
      className="save-dashboard-dialog"
    >
      {() => (
        <>
          {isOfflineMode ? <OfflineHeader saving={saving} /> : <Header saving={saving} />}
          {saving.hasServerTab && <Tabs saving={saving} />}
          <NameField saving={saving} field={field} />
          {isOfflineMode ? (
            <OfflineFolder app={app} saving={saving} field={field} />
          ) : (
            <Folder app={app} saving={saving} field={field} />
          )}
          <PanelBar>
            <Button data-item-id="saveCancelButton" className="cancelBtn" onPress={saving.cancel}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            {isOfflineMode ? (
              <OfflineButtons saving={saving} />
            ) : (
              <ServerButtons saving={saving} saveButton={saveButton} />
            )}
          </PanelBar>
          {prompt && <NamePromptView prompt={prompt} />}
          {question && <Question question={question} target={saveButton.current} />}
        </>
      )}
    </PanelView>
  );
});

type ServerButtonsProps = { saving: SaveAs; saveButton: RefObject<HTMLButtonElement | null> };

const ServerButtons = observer(function ServerButtons(props: ServerButtonsProps) {
  const { saving, saveButton } = props;
  const { isLoading, isOpenToUser } = saving.online;
  const texts = useTexts();
  if (!isOpenToUser) return null;
  return (
    <>
      <Button data-item-id="newDbFolderBtn" disabled={isLoading} onPress={saving.openFolderPrompt}>
        {texts.IDS_BTN_NEW_FOLDER_N}
      </Button>
      <Button
        ref={saveButton}
        kind="primary"
        data-item-id="saveButton"
        className="applyBtn"
        disabled={isLoading}
        onPress={() => void saving.save()}
      >
        {texts.IDS_BTN_SAVE_S}
      </Button>
    </>
  );
});

function Tabs({ saving }: { saving: SaveAs }) {
  const texts = useTexts();
  return (
    <PanelTabs>
      <Segments
        isWide
        label={texts.SAVE_OFFLINE}
        segments={[
          { value: "offline", text: texts.OFFLINE, itemId: "viewOffline" },
          { value: "online", text: texts.ONLINE, itemId: "viewOnline" },
        ]}
        value={saving.isOfflineMode ? "offline" : "online"}
        onChange={saving.showTab}
      />
    </PanelTabs>
  );
}

const Header = observer(function Header({ saving }: { saving: SaveAs }) {
  const texts = useTexts();
  const { path } = saving.online;
  if (isRoot(path)) return <FolderHeader title={texts.DASHBOARDS_HOME} />;
  return <FolderHeader title={describePath(path)} onBack={saving.openPreviousFolder} />;
});

type FieldProps = { saving: SaveAs; field: RefObject<HTMLInputElement | null> };

const NameField = observer(function NameField({ saving, field }: FieldProps) {
  return (
    <PanelTop className="save-as-name">
      <TextField
        ref={field}
        label={useTexts().IDS_ST_NAME_2}
        data-item-id="dashboardName"
        value={saving.text}
        onChange={saving.setText}
      />
    </PanelTop>
  );
});

const Folder = observer(function Folder({ app, saving, field }: Props & FieldProps) {
  const { failure, folder, isLoading, open } = saving.online;
  const texts = useTexts();
  const empty =
    failure === undefined ? (
      <EmptyState icon="dashboardsb.svg" text={texts.NO_DASHBOARDS} />
    ) : (
      <EmptyState icon="info.svg" text={failure}>
        <Button onPress={() => void open(folder?.path ?? "/")}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    );
  if (isLoading || !folder) return <Waiting />;
  return (
    <EntryList
      itemId="dashboards"
      label={texts.FOLDERS}
      look="list"
      entries={folder.entries}
      selectedPath={saving.dashboardPath}
      empty={empty}
      onOpen={(entry) => {
        saving.choose(entry);
        if (!entry.isFolder) field.current?.focus();
      }}
      onHold={app.catalogue.options.open}
    />
  );
});

function Waiting() {
  return (
    <div className="save-as-waiting">
      <LoadingDots />
    </div>
  );
}

type QuestionProps = { question: OverwriteQuestion; target: Element | null };

const Question = observer(function Question({ question, target }: QuestionProps) {
  const { carryOver, message, overwrite, panel, setCarryOver } = question;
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
              checked={carryOver}
              onChange={setCarryOver}
            >
              {texts.KMAN_DB_INFO_SAVE_PROMPT_MSG}
            </CheckBox>
          </PanelFields>
          <PanelBar>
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
              onPress={overwrite}
            >
              {texts.IDS_BTN_SAVE_S}
            </Button>
          </PanelBar>
        </>
      )}
    </PanelView>
  );
});
