import { observer } from "mobx-react-lite";
import { Button } from "../ui/Button.tsx";
import { PanelBar } from "../ui/panel/PanelParts.tsx";
import { usePanelPage } from "../ui/panel/PanelView.tsx";
import { useTexts } from "../ui/TextsContext.tsx";

/** In a card of its own a dialog has Apply alone: there is nothing that Cancel would lead back to. */
export const DialogBar = observer(function DialogBar({ cancelId }: { cancelId: string }) {
  const { panel, onBack } = usePanelPage();
  const texts = useTexts();
  return (
    <PanelBar>
      {onBack && (
        <Button className="cancelBtn" data-item-id={cancelId} onPress={panel.cancel}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
      )}
      <Button
        kind={panel.isChanged ? "primary" : "quiet"}
        className="applyBtn"
        data-item-id="applyExplore"
        disabled={!panel.isChanged}
        onPress={() => void panel.apply()}
      >
        {texts.IDS_BTN_APPLY_A}
      </Button>
    </PanelBar>
  );
});
