import { observer } from "mobx-react-lite";
import { ListPickerField } from "../../../shared/ui/choices/ListPickerView.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { ApplyCancelBar, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { SettingRows } from "../../../shared/ui/panel/SettingRow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { SettingsDialog } from "./SettingsDialog.ts";

type Props = { dialog: SettingsDialog };

export const SettingsDialogView = observer(function SettingsDialogView({ dialog }: Props) {
  const texts = useTexts();
  return (
    <>
      <SimpleHeader title={texts.SETTINGS} />
      <PanelContent>
        <SettingRows>
          {dialog.visiblePickers.map((picker) => (
            <ListPickerField key={picker.name} picker={picker} />
          ))}
        </SettingRows>
      </PanelContent>
      <ApplyCancelBar isAlwaysVisible cancelId="cancelExplore" applyId="applyExplore" />
    </>
  );
});
