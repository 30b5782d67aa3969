import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { TextField } from "../../../shared/ui/fields/TextField.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelButtons, PanelFields } from "../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../shared/ui/panel/panelPage.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { DateForm } from "./DateForm.ts";

export const DateFormPage = observer(function DateFormPage({ form }: { form: DateForm }) {
  const { dates, fields, setDate } = form;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <>
      <SimpleHeader title={texts.SELECT_DATE_RANGE} />
      <PanelFields>
        {fields.map(({ name, label }) => (
          <TextField
            key={name}
            type="date"
            data-item-id={name}
            label={texts[label]}
            value={dates[name]}
            onChange={(value) => setDate(name, value)}
          />
        ))}
      </PanelFields>
      <PanelButtons>
        <Button data-item-id="cancelDates" onPress={panel.cancelPage}>
          {texts.IDS_BTN_CANCEL_L}
        </Button>
        <Button
          kind={panel.isChanged ? "primary" : "quiet"}
          data-item-id="submitDates"
          onPress={() => void panel.applyAndClose()}
        >
          {texts.IDS_BTN_SAVE_S}
        </Button>
      </PanelButtons>
    </>
  );
});
