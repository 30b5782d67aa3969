import { observer } from "mobx-react-lite";
import { ListPickerField } from "../../../shared/ui/choices/ListPickerView.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { Facts } from "../../../shared/ui/panel/Facts.tsx";
import { ApplyCancelBar, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { SettingsDialog } from "./SettingsDialog.ts";

type Props = { dialog: SettingsDialog };

export const SettingsDialogView = observer(function SettingsDialogView({ dialog }: Props) {
  const texts = useTexts();
  return (
    <>
      <SimpleHeader title={texts.SETTINGS} />
      <PanelContent>
        <Facts>
          {dialog.fields.map((picker) => (
            <ListPickerField key={picker.name} picker={picker} />
          ))}
        </Facts>
      </PanelContent>
      <ApplyCancelBar isSteady cancelId="cancelExplore" applyId="applyExplore" />
    </>
  );
});
