import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../shared/ui/Button.tsx";
import { PanelBar } from "../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";

type Props = {
  cancelId: string;
  applyId?: string;
  /** Buttons before Apply. */
  children?: ReactNode;
};

/**
 * It is there from the start: if it came with the first change, the rows of a card above its target
 * would move up, and the next tap would hit Apply. In a card of its own a dialog has Apply alone,
 * until there is something that Cancel gives up.
 */
export const DialogBar = observer(function DialogBar(props: Props) {
  const { cancelId, applyId = "applyExplore", children } = props;
  const { panel, onBack } = usePanelPage();
  const texts = useTexts();
  return (
    <PanelBar>
      {(onBack || panel.isChanged) && (
        <Button className="cancelBtn" data-item-id={cancelId} onPress={panel.cancel}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
      )}
      {children}
      <Button
        kind={panel.isChanged ? "primary" : "quiet"}
        className="applyBtn"
        data-item-id={applyId}
        disabled={!panel.isChanged}
        onPress={() => void panel.apply()}
      >
        {texts.IDS_BTN_APPLY_A}
      </Button>
    </PanelBar>
  );
});
