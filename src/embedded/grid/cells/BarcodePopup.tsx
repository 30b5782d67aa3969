import { BarcodeImage } from "../../../shared/ui/BarcodeImage.tsx";
import { Modal } from "../../../shared/ui/floating/Modal.tsx";
import "./barcode-popup.css";

type Props = { value: string; onClose: () => void };

/** Shows a barcode that is large enough for scanners. A click anywhere closes it. */
export function BarcodePopup({ value, onClose }: Props) {
  return (
    <Modal className="popup-backdrop" aria-label={value} onDismiss={onClose}>
      <button type="button" className="popup-modal barcode-form" onClick={onClose}>
        <BarcodeImage value={value} itemId="ean-barcode" />
        <span>{value}</span>
      </button>
    </Modal>
  );
}
