import { observer } from "mobx-react-lite";
import type { MouseEvent, ReactNode } from "react";
import { Button } from "../controls/Button.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame, LeaveButton } from "./DialogFrame.tsx";
import type { Exchange } from "./Exchange.ts";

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
   * a question. Undefined where a single choice is all that could be lost. It begins with what the page
   * may draw the dialog with once that is saved.
   */
  draft: unknown;
  /** Says whether that is done, and the window can close. */
  onSave: () => Promise<boolean>;
  /** Closes the window once that is done, where the page is to do more then. Else `onClose` does. */
  onDone?: () => void;
  onClose: () => void;
  children: ReactNode;
};

/** A dialog in which something is changed: read when it opens, saved with its blue button. */
export const EditDialog = observer(function EditDialog(props: Props) {
  const { exchange, confirm, confirmClass, cancelClass, canSave = true, ...others } = props;
  const { canSaveUnread = false, onSave, onClose, onDone = onClose, children, ...frame } = others;
  const texts = useEmbeddedTexts();
  const isSaveable = canSave && (exchange.isReady || canSaveUnread);
  const save = (click?: MouseEvent) => exchange.finish(onSave, onDone, click);
  return (
    <DialogFrame
      {...frame}
      exchange={exchange}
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
