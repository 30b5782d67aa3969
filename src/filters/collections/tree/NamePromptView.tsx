import { observer } from "mobx-react-lite";
import { Button } from "../../../ui/Button.tsx";
import { TextField } from "../../../ui/fields/TextField.tsx";
import { SimpleHeader } from "../../../ui/headers/SimpleHeader.tsx";
import { PanelBar, PanelFields } from "../../../ui/panel/PanelParts.tsx";
import { PanelView } from "../../../ui/panel/PanelView.tsx";
import { useTexts } from "../../../ui/TextsContext.tsx";
import type { NamePrompt } from "./NamePrompt.ts";

const MAX_LENGTH = 256;

export const NamePromptView = observer(function NamePromptView(props: { prompt: NamePrompt }) {
  const { change, name, options, panel, submit, text } = props.prompt;
  const texts = useTexts();
  return (
    <PanelView panel={panel} label={options.title} itemId={name}>
      {() => (
        <form
          className="panel-page"
          onSubmit={(event) => {
            event.preventDefault();
            void submit();
          }}
        >
          <SimpleHeader title={options.title} />
          <PanelFields>
            <TextField
              label={texts.IDS_ST_NAME_2}
              data-item-id="savedCollectionNameField"
              maxLength={MAX_LENGTH}
              value={text}
              onChange={change}
            />
          </PanelFields>
          <PanelBar>
            <Button className="cancelBtn" onPress={panel.cancel}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            <Button type="submit" kind="primary" className="applyBtn">
              {options.submitText}
            </Button>
          </PanelBar>
        </form>
      )}
    </PanelView>
  );
});
