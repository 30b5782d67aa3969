import { observer } from "mobx-react-lite";
import { classNames } from "./classNames.ts";
import { Modal } from "./floating/Modal.tsx";
import { LoadingDots } from "./LoadingDots.tsx";
import type { LoadMask } from "./LoadMask.ts";
import "./load-mask.css";

export const LoadMaskView = observer(function LoadMaskView({ mask }: { mask: LoadMask }) {
  if (!mask.isBlocking) return null;
  return (
    <Modal className={classNames("load-mask", !mask.isVisible && "load-mask-invisible")}>
      <div className="load-mask-panel" role="status">
        <LoadingDots />
        {mask.text && <p>{mask.text}</p>}
      </div>
    </Modal>
  );
});
