import { useState } from "react";
import { Checkbox } from "../../controls/choices/Checkbox.tsx";
import type { HostWindow } from "../../host/hostPage.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { DialogExchange } from "../../window/DialogExchange.ts";
import { EditDialog } from "../../window/EditDialog.tsx";
import "./date-display.css";

type Props = {
  hostContainer: HostWindow;
  dateDescription?: boolean;
  dateDetailed?: boolean;
  dateIncludeDayOfWeek?: boolean;
  /** May return a promise. If this rejects, the dialog stays open and shows the reason. */
  onSave: (hasDescription: boolean, isDetailed: boolean, hasDayOfWeek: boolean) => unknown;
};

/** A dialog that defines how a widget shows its dates: with a description, in full, and with the weekday. */
export function DateDisplayDialog({ hostContainer, onSave, ...initial }: Props) {
  const texts = useEmbeddedTexts();
  const [exchange] = useState(() => new DialogExchange());
  const [hasDescription, setHasDescription] = useState(initial.dateDescription ?? false);
  const [isDetailed, setIsDetailed] = useState(initial.dateDetailed ?? false);
  const [hasDayOfWeek, setHasDayOfWeek] = useState(initial.dateIncludeDayOfWeek ?? false);
  const save = () => exchange.save(async () => onSave(hasDescription, isDetailed, hasDayOfWeek));
  return (
    <EditDialog
      exchange={exchange}
      className="date-display-view"
      classPrefix="date-display"
      title={texts.DATE_DISPLAY}
      saveClassName="save-btn"
      cancelClassName="cancel-btn"
      draft={[hasDescription, isDetailed, hasDayOfWeek]}
      onSave={save}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <Checkbox
        className="date-display-checkbox"
        label={texts.DATE_DESCRIPTION}
        checked={hasDescription}
        onChange={() => setHasDescription(!hasDescription)}
      />
      <Checkbox
        className="date-display-checkbox"
        label={texts.DETAILED_DATE}
        checked={isDetailed}
        onChange={() => setIsDetailed(!isDetailed)}
      />
      <Checkbox
        className="date-display-checkbox date-display-checkbox-indent"
        label={texts.INCLUDE_DAY_OF_THE_WEEK}
        checked={hasDayOfWeek}
        disabled={!isDetailed}
        onChange={() => setHasDayOfWeek(!hasDayOfWeek)}
      />
    </EditDialog>
  );
}
