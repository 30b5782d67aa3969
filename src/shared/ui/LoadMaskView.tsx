import { observer } from "mobx-react-lite";
import { Modal } from "./floating/Modal.tsx";
import { LoadingDots } from "./LoadingDots.tsx";
import type { LoadMask } from "./LoadMask.ts";
import "./load-mask.css";

export const LoadMaskView = observer(function LoadMaskView({ mask }: { mask: LoadMask }) {
  if (!mask.isBlocking) return null;
  return (
    <Modal className="load-mask" onDismiss={mask.cancel} staysOnTap>
      <div className="load-mask-panel" role="status">
        <div aria-hidden={mask.text !== ""}>
          <LoadingDots />
        </div>
        {mask.text && <p>{mask.text}</p>}
      </div>
    </Modal>
  );
});
