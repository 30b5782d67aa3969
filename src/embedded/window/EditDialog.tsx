import { compareStructural } from "mobx";
import { observer } from "mobx-react-lite";
import { type MouseEvent, type ReactNode, useContext, useState } from "react";
import { Button } from "../controls/Button.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame, LeaveButton } from "./DialogFrame.tsx";
import type { Exchange } from "./Exchange.ts";
import { WorkContext } from "./subject.ts";

type Props = {
  exchange: Exchange;
  className: string;
  part: string;
  title: string;
  hasHeader?: boolean;
  /** What confirms is called OK, unless it is named otherwise. */
  confirm?: string;
  confirmClass?: string;
  cancelClass?: string;
  /** What was typed can be saved. */
  canSave?: boolean;
  /** What it reads only offers more to choose from, so it can be saved without. */
  canSaveUnread?: boolean;
  /**
   * All that can be entered, as one value: once it has been changed, the dialog doesn't close without
   * a question. Undefined where a single choice is all that could be lost.
   */
  draft: unknown;
  /** Says whether that is done, and the window can close. */
  onSave: () => Promise<boolean>;
  /** Closes the window once that is done, where the page is to do more then. Else `onClose` does. */
  onDone?: () => void;
  onClose: () => void;
  children: ReactNode;
};

/** The page's window may fade out. Clicks on it meanwhile were meant for the dialog as it was. */
const FADING_MS = 300;

/** A dialog in which something is changed: read when it opens, saved with its blue button. */
export const EditDialog = observer(function EditDialog(props: Props) {
  const { exchange, confirm, confirmClass, cancelClass, canSave = true, ...others } = props;
  const { canSaveUnread = false, onSave, onClose, onDone = onClose, children, ...frame } = others;
  const texts = useEmbeddedTexts();
  const { draft } = props;
  const [isConfirmed, setConfirmed] = useState(false);
  /** Nothing of it would be lost, if the page has left the dialog open. */
  const [saved, setSaved] = useState<{ readonly draft: unknown; readonly time: number }>();
  const isSaved = saved !== undefined && compareStructural(saved.draft, draft);
  const isSaveable = canSave && (exchange.isReady || canSaveUnread);
  const work = useContext(WorkContext);
  const setSaving = (isSaving: boolean) => {
    setConfirmed(isSaving);
    if (work) work.isSaving = isSaving;
  };
  const save = async (click?: MouseEvent) => {
    // A busy page hears a click long after it was made.
    const now = click?.timeStamp ?? performance.now();
    const isFading = isSaved && now - saved.time < FADING_MS;
    if (isConfirmed || isFading) return;
    setSaving(true);
    try {
      if (await exchange.finish(onSave, onDone)) setSaved({ draft, time: performance.now() });
    } finally {
      setSaving(false);
    }
  };
  return (
    <DialogFrame
      {...frame}
      exchange={exchange}
      isConfirmed={isConfirmed || isSaved}
      onConfirm={isSaveable ? () => void save() : undefined}
      onClose={onClose}
      footer={
        <>
          <Button
            ui="blue"
            className={confirmClass}
            text={confirm ?? texts.IDS_BTN_OK_O}
            disabled={!isSaveable}
            handler={save}
          />
          <LeaveButton className={cancelClass} />
        </>
      }
    >
      {children}
    </DialogFrame>
  );
});
