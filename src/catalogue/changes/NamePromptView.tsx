import { observer } from "mobx-react-lite";
import { Button } from "../../ui/Button.tsx";
import { TextField } from "../../ui/fields/TextField.tsx";
import { SimpleHeader } from "../../ui/headers/SimpleHeader.tsx";
import { PanelBar, PanelFields } from "../../ui/panel/PanelParts.tsx";
import { PanelView } from "../../ui/panel/PanelView.tsx";
import { useTexts } from "../../ui/TextsContext.tsx";
import type { NamePrompt } from "./NamePrompt.ts";

const LONGEST_NAME = 256;

export const NamePromptView = observer(function NamePromptView({ prompt }: { prompt: NamePrompt }) {
  const { panel, setText, submit, text, wording } = prompt;
  const { placeholder, submitText, title } = wording;
  const texts = useTexts();
  return (
    <PanelView panel={panel} label={title} className="save-dashboard-dialog">
      {() => (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            void submit();
          }}
        >
          <SimpleHeader title={title} />
          <PanelFields>
            <TextField
              label={texts.IDS_ST_NAME_2}
              data-item-id="savedDashboardNameField"
              name="savedDashboardName"
              autoComplete="off"
              maxLength={LONGEST_NAME}
              placeholder={placeholder}
              value={text}
              onChange={setText}
            />
          </PanelFields>
          <PanelBar>
            <Button className="cancelBtn" onPress={panel.leave}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
            <Button type="submit" kind="primary" className="applyBtn">
              {submitText}
            </Button>
          </PanelBar>
        </form>
      )}
    </PanelView>
  );
});
