import { observer } from "mobx-react-lite";
import type { FormEvent } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { TextField } from "../../../shared/ui/fields/TextField.tsx";
import { PanelButtons, PanelFields } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { NewFilterSet } from "./NewFilterSet.ts";

export const NewSetCard = observer(function NewSetCard({ newSet }: { newSet: NewFilterSet }) {
  const { lastUsedName, panel, save, nameToSave, target, setTypedName, typedName } = newSet;
  const texts = useTexts();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void save();
  };
  const isUpdate = lastUsedName !== undefined && typedName === "";
  return (
    <PanelView
      panel={panel}
      label={texts.SAVE_FILTERS}
      target={target}
      alignment="bc-tc"
      itemId="save-filter-set-dialog"
      className="save-filter-set-dialog"
    >
      {() => (
        <form onSubmit={submit}>
          <PanelFields>
            <TextField
              data-item-id="filtersetname"
              name="filterSetName"
              label={texts.FILTER_SET_NAME}
              placeholder={lastUsedName}
              maxLength={255}
              value={typedName}
              onChange={setTypedName}
            />
          </PanelFields>
          <PanelButtons>
            <Button
              type="submit"
              kind="primary"
              data-item-id="saveFilterSetBtn"
              disabled={nameToSave === ""}
            >
              {isUpdate ? texts.IDS_BTN_UPDATE_A : texts.IDS_BTN_SAVE_S}
            </Button>
          </PanelButtons>
        </form>
      )}
    </PanelView>
  );
});
