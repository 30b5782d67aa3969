import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { focusNextEmptyField } from "../../../shared/ui/fields/focusNextEmptyField.ts";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { TextArea } from "../../../shared/ui/fields/TextArea.tsx";
import { TextField } from "../../../shared/ui/fields/TextField.tsx";
import { PanelButtons, PanelFields } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Draft } from "../Draft.ts";
import { PhotoName } from "../PhotoName.tsx";
import { MemberHeader } from "./MemberHeader.tsx";
import type { MemberTab } from "./MemberTab.ts";
import "./add-form.css";

type Props = { tab: MemberTab; draft: Draft };

/** The form that adds a resource or a comment to the selected topic. */
export const AddForm = observer(function AddForm({ tab, draft }: Props) {
  const { cancelAddForm, save, currentTopic } = tab;
  const { kind, setItemType, setText, text } = draft;
  const texts = useTexts();
  const isComment = kind === "comment";
  return (
    <form
      data-item-id="memberInfoPanel"
      onKeyDown={focusNextEmptyField}
      onSubmit={(event) => {
        event.preventDefault();
        void save();
      }}
    >
      <MemberHeader tab={tab} />
      <PanelFields>
        <Segments
          isFullWidth
          label={texts.ITEM_TYPE}
          segments={[
            { value: "resource", text: texts.RESOURCE, itemId: "toggleResource" },
            { value: "comment", text: texts.COMMENT, itemId: "toggleComment" },
          ]}
          value={isComment ? "comment" : "resource"}
          onChange={setItemType}
        />
        {!isComment && <ResourceFields tab={tab} draft={draft} />}
        <TextArea
          label={isComment ? texts.COMMENT : texts.IDS_DESCRIPTION}
          data-item-id="memberInfoDesc"
          rows={5}
          value={text}
          onChange={setText}
        />
      </PanelFields>
      <PanelButtons>
        <Button className="cancelBtn" data-item-id="memberItemCancelBtn" onPress={cancelAddForm}>
          {texts.IDS_BTN_CANCEL_L}
        </Button>
        <Button
          type="submit"
          kind="primary"
          disabled={!currentTopic}
          data-item-id="memberItemAddBtn"
        >
          {texts.IDS_BTN_SAVE_S}
        </Button>
      </PanelButtons>
    </form>
  );
});

const ResourceFields = observer(function ResourceFields({ tab, draft }: Props) {
  const { kind, link, photo, setLink, setResourceKind, setTitle, title } = draft;
  const texts = useTexts();
  return (
    <>
      <TextField
        label={texts.TITLE}
        data-item-id="memberInfoTitle"
        value={title}
        onChange={setTitle}
      />
      <Segments
        isFullWidth
        label={texts.RESOURCE_TYPE}
        segments={[
          { value: "photo", text: texts.IDS_BTN_FILE_F },
          { value: "link", text: texts.LINK_URL },
        ]}
        value={kind === "link" ? "link" : "photo"}
        onChange={setResourceKind}
      />
      {kind === "link" ? (
        <TextField
          label={texts.ENTER_LINK_URL_HERE}
          data-item-id="memberInfoUrlContainer"
          inputMode="url"
          value={link}
          onChange={setLink}
        />
      ) : (
        <div className="photo-field">
          <PhotoName photo={photo} />
          <Button data-item-id="addResourceBtn" onPress={() => void tab.pickPhoto()}>
            {texts.BROWSE}
          </Button>
        </div>
      )}
    </>
  );
});
