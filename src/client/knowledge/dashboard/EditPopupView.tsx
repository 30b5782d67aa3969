import { observer } from "mobx-react-lite";
import type { Texts } from "../../../shared/text/texts.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { focusNextEmptyField } from "../../../shared/ui/fields/focusNextEmptyField.ts";
import { TextArea } from "../../../shared/ui/fields/TextArea.tsx";
import { TextField } from "../../../shared/ui/fields/TextField.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelButtons, PanelFields } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Draft } from "../Draft.ts";
import { PhotoName } from "../PhotoName.tsx";
import type { EditPopup } from "./EditPopup.ts";

const TEXT_AREA_ROWS = 7;

export const EditPopupView = observer(function EditPopupView({ popup }: { popup: EditPopup }) {
  const { cancel, draft, panel, save } = popup;
  const texts = useTexts();
  const title = popupTitleOf(draft.kind, texts);
  return (
    <PanelView panel={panel} label={title} itemId="editpopup">
      {() => (
        <form
          onKeyDown={focusNextEmptyField}
          onSubmit={(event) => {
            event.preventDefault();
            void save();
          }}
        >
          <SimpleHeader title={title} />
          <Fields draft={draft} />
          <PanelButtons>
            <Button className="cancelBtn" data-item-id="editCancelButton" onPress={cancel}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            <Button type="submit" kind="primary" data-item-id="editOkButton">
              {texts.IDS_BTN_SAVE_S}
            </Button>
          </PanelButtons>
        </form>
      )}
    </PanelView>
  );
});

const Fields = observer(function Fields({ draft }: { draft: Draft }) {
  const { kind, link, photo, setLink, setText, setTitle, text, title } = draft;
  const texts = useTexts();
  const isResource = kind === "link" || kind === "photo";
  return (
    <PanelFields>
      {isResource && (
        <TextField
          label={texts.RESOURCE_TITLE}
          data-item-id="titleText"
          placeholder={texts.ENTER_RESOURCE_TITLE_HERE}
          value={title}
          onChange={setTitle}
        />
      )}
      {kind === "link" && (
        <TextField
          label={`${texts.LINK_URL}:`}
          data-item-id="urlLink"
          inputMode="url"
          placeholder={texts.ENTER_LINK_URL_HERE}
          value={link}
          onChange={setLink}
        />
      )}
      {kind === "photo" && <PhotoName photo={photo} />}
      <TextArea
        label={kind === "comment" ? texts.ENTER_COMMENT : texts.ENTER_DESCRIPTION}
        data-item-id="editedarea"
        rows={isResource ? 3 : TEXT_AREA_ROWS}
        value={text}
        onChange={setText}
      />
    </PanelFields>
  );
});

function popupTitleOf(kind: Draft["kind"], texts: Texts): string {
  const titles = {
    description: texts.EDIT_DESCRIPTION,
    comment: texts.IDS_KMAN_ADD_COMMENTS,
    link: texts.IDS_KMAN_ADD_RESOURCES,
    photo: texts.KMAN_ADD_RESOURCE,
  };
  return titles[kind];
}
