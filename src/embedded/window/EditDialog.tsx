import { observer } from "mobx-react-lite";
import type { MouseEvent, ReactNode } from "react";
import { Button } from "../controls/Button.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { DialogExchange } from "./DialogExchange.ts";
import { CancelButton, DialogFrame } from "./DialogFrame.tsx";

type Props = {
  exchange: DialogExchange;
  className: string;
  classPrefix: string;
  title: string;
  hasHeader?: boolean;
  /** The text of the blue button. "OK" by default. */
  saveText?: string;
  saveClassName?: string;
  cancelClassName?: string;
  /** Whether the user's input is valid. */
  canSave?: boolean;
  /**
   * Whether the user can save even if the dialog's data could not be loaded. True if the data only offers
   * more choices.
   */
  canSaveWithoutData?: boolean;
  /**
   * Everything that the user can enter, as one value. After a change, the user is asked before the dialog
   * closes. Undefined if there is so little input that no question is needed. The first entries must be the
   * initial values that `views.ts` lists for this dialog, in the same order. Otherwise, the dialog would
   * start again when the page passes the saved values.
   */
  draft: unknown;
  /** Returns whether the data has been saved, so that the window can close. */
  onSave: () => Promise<boolean>;
  /**
   * Closes the window after saving, if the page must also do something else then. By default, `onClose` is
   * called.
   */
  onDone?: () => void;
  onClose: () => void;
  children: ReactNode;
};

/**
 * A dialog in which the user edits something. It loads its data when it opens, and saves with its blue
 * button.
 */
export const EditDialog = observer(function EditDialog(props: Props) {
  const { exchange, saveText, saveClassName, cancelClassName, canSave = true, ...others } = props;
  const {
    canSaveWithoutData = false,
    onSave,
    onClose,
    onDone = onClose,
    children,
    ...frame
  } = others;
  const texts = useEmbeddedTexts();
  const isSaveable = canSave && (exchange.isReady || canSaveWithoutData);
  const save = (click?: MouseEvent) => exchange.saveAndClose(onSave, onDone, click);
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
            className={saveClassName}
            text={saveText ?? texts.IDS_BTN_OK_O}
            disabled={!isSaveable}
            handler={save}
          />
          <CancelButton className={cancelClassName} />
        </>
      }
    >
      {children}
    </DialogFrame>
  );
});
