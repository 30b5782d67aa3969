import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { ChoiceFolder } from "../../../shared/ui/choices/Choices.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { ApplyCancelBar, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../shared/ui/panel/panelPage.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { DateDialog } from "./DateDialog.ts";
import { DateSetupEditorView } from "./DateSetupEditorView.tsx";
import { DateSetupHeader } from "./DateSetupHeader.tsx";
import "./date-dialog.css";

type Props = { dialog: DateDialog };

export const DateDialogView = observer(function DateDialogView({ dialog }: Props) {
  return dialog.dateSetupIndex === undefined ? (
    <SetupList dialog={dialog} />
  ) : (
    <Setup dialog={dialog} />
  );
});

/** The list of a widget's date setups. If there is only one, it can't be removed. */
const SetupList = observer(function SetupList({ dialog }: Props) {
  const { listedSetups, addSetup, openSetup, removeSetup } = dialog;
  const texts = useTexts();
  return (
    <>
      <SimpleHeader title={texts.IDS_ST_DATE_RANGE} />
      <PanelContent className="date-range-list-container">
        {listedSetups.map((setup) => (
          <ChoiceFolder
            key={setup.index}
            text={setup.label}
            onOpen={() => void openSetup(setup.index)}
            end={
              listedSetups.length > 1 && (
                <IconButton
                  className="date-list-trash-icon-button"
                  src="trashcang.svg"
                  label={`${texts.IDS_BTN_REMOVE_R}: ${setup.label}`}
                  onPress={() => void removeSetup(setup)}
                />
              )
            }
          />
        ))}
      </PanelContent>
      <ApplyCancelBar isAlwaysVisible>
        <Button className="add-date-range-button" onPress={addSetup}>
          + {texts.ADD_DATE_RANGE}
        </Button>
      </ApplyCancelBar>
    </>
  );
});

const Setup = observer(function Setup({ dialog }: Props) {
  const { failureMessage, currentSetup, retryLoading, backAction } = dialog;
  const { panel } = usePanelPage();
  const texts = useTexts();
  return (
    <>
      <DateSetupHeader dialog={dialog} onBack={backAction} />
      <PanelContent isLoading={!currentSetup && failureMessage === undefined}>
        {currentSetup && <DateSetupEditorView editor={currentSetup.editor} />}
        {failureMessage !== undefined && (
          <EmptyState icon="info.svg" text={failureMessage || texts.UNEXPECTED_UNKNOWN_ERROR}>
            <Button onPress={retryLoading}>{texts.IDS_BTN_REFRESH_R}</Button>
          </EmptyState>
        )}
      </PanelContent>
      {panel.isChanged && <ApplyCancelBar />}
    </>
  );
});
