import { observer } from "mobx-react-lite";
import { Button } from "./Button.tsx";
import { classNames } from "./classNames.ts";
import { Modal } from "./floating/Modal.tsx";
import { LoadingDots } from "./LoadingDots.tsx";
import type { LoadMask } from "./LoadMask.ts";
import { useTexts } from "./TextsContext.tsx";
import "./load-mask.css";

type Props = {
  mask: LoadMask;
  /** With true, the mask is invisible, because a placeholder already shows that the page is loading. */
  isPageLoading?: boolean;
};

export const LoadMaskView = observer(function LoadMaskView({ mask, isPageLoading }: Props) {
  const texts = useTexts();
  if (!mask.isBlocking) return null;
  return (
    <Modal
      className={classNames("load-mask", isPageLoading && "load-mask-clear")}
      aria-label={mask.text || texts.LOADING}
      onDismiss={mask.cancel}
      ignoresOutsideTaps
    >
      <div className="load-mask-panel" role="status">
        <div aria-hidden={mask.text !== ""}>
          <LoadingDots />
        </div>
        {mask.text && <p>{mask.text}</p>}
      </div>
      {mask.cancel && <CancelButton onPress={mask.cancel} />}
    </Modal>
  );
});

/** Needed on devices without a back key or a back gesture, which would also cancel. */
function CancelButton({ onPress }: { onPress: () => void }) {
  const texts = useTexts();
  return (
    <div className="load-mask-panel load-mask-cancel">
      <Button kind="text" onPress={onPress}>
        {texts.IDS_BTN_CANCEL_L}
      </Button>
    </div>
  );
}
