import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { Button } from "../Button.tsx";
import { TextField } from "../fields/TextField.tsx";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { PanelButtons, PanelFields } from "../panel/PanelParts.tsx";
import { PanelView } from "../panel/PanelView.tsx";
import { useTexts } from "../TextsContext.tsx";
import type { NamePrompt } from "./NamePrompt.ts";

const MAX_NAME_LENGTH = 256;
const FIELD_IDS = {
  dashboard: "savedDashboardNameField",
  collection: "savedCollectionNameField",
} as const;

export const NamePromptView = observer(function NamePromptView({ prompt }: { prompt: NamePrompt }) {
  const { name, panel, setText, submit, text, options } = prompt;
  const { kind, currentName, submitText, title } = options;
  const texts = useTexts();
  const field = useRef<HTMLInputElement>(null);
  // Selects the name when the prompt opens, but not later. A user who returns from another window may be in
  // the middle of a word.
  useEffect(() => {
    if (!prompt.isChanged) field.current?.select();
  }, [prompt]);
  return (
    <PanelView panel={panel} label={title} itemId={name} className={`save-${kind}-dialog`}>
      {() => (
        <form
          className="panel-page"
          onSubmit={(event) => {
            event.preventDefault();
            void submit();
          }}
        >
          <SimpleHeader title={title} />
          <PanelFields>
            <TextField
              label={texts.IDS_ST_NAME_2}
              data-item-id={FIELD_IDS[kind]}
              name={FIELD_IDS[kind]}
              maxLength={MAX_NAME_LENGTH}
              placeholder={currentName}
              ref={field}
              value={text}
              onChange={setText}
            />
          </PanelFields>
          <PanelButtons>
            <Button className="cancelBtn" onPress={panel.discardAndClose}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            <Button type="submit" kind="primary" className="applyBtn">
              {submitText}
            </Button>
          </PanelButtons>
        </form>
      )}
    </PanelView>
  );
});
