import { observer } from "mobx-react-lite";
import { useRef } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelButtons, PanelFields } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { type MovePopup, NEW_FOLDER } from "./MovePopup.ts";
import "../../../shared/ui/fields/radio.css";
import "../../../shared/ui/fields/text-field.css";
import "./move-popup.css";

export const MovePopupView = observer(function MovePopupView({ popup }: { popup: MovePopup }) {
  const texts = useTexts();
  const { folders, move, newFolderName, panel, setNewFolderName, selectFolder, selectedFolderId } =
    popup;
  const field = useRef<HTMLInputElement>(null);
  const radio = (value: string) => ({
    type: "radio",
    name: "folders",
    className: "radio-input",
    checked: selectedFolderId === value,
    "data-item-id": `moveId_${value}`,
    onChange: () => selectFolder(value),
  });
  return (
    <PanelView
      panel={panel}
      label={texts.MOVE_DASHBOARDS}
      className="save-dashboard-dialog move-dashboard-dialog"
    >
      {() => (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            void move();
          }}
        >
          <SimpleHeader title={texts.MOVE_DASHBOARDS} />
          <PanelFields>
            <fieldset data-item-id="moveDashboardPopupId" aria-label={texts.MOVE_DASHBOARDS}>
              <div className="radio move-new-folder">
                <input
                  {...radio(NEW_FOLDER)}
                  aria-label={texts.MOVE_TO_NEW_FOLDER}
                  onClick={() => field.current?.focus()}
                />
                <input
                  ref={field}
                  type="text"
                  className="text-field-input"
                  data-item-id="newTextFieldMoveId"
                  autoComplete="off"
                  aria-label={texts.MOVE_TO_NEW_FOLDER}
                  placeholder={texts.MOVE_TO_NEW_FOLDER}
                  value={newFolderName}
                  onFocus={() => selectFolder(NEW_FOLDER)}
                  onInput={(event) => setNewFolderName(event.currentTarget.value)}
                />
              </div>
              {folders.map(({ folderName, internalId }) => (
                <label key={internalId} className="radio">
                  <input {...radio(internalId)} />
                  <span className="move-folder-name">{folderName}</span>
                </label>
              ))}
            </fieldset>
          </PanelFields>
          <PanelButtons>
            <Button
              data-item-id="moveCancelButton"
              className="cancelBtn"
              onPress={panel.discardAndClose}
            >
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            <Button type="submit" kind="primary" data-item-id="moveButton" className="applyBtn">
              {texts.IDS_ST_MOVE_M}
            </Button>
          </PanelButtons>
        </form>
      )}
    </PanelView>
  );
});
