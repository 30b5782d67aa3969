import { type FormEvent, useId } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { Modal } from "../../../shared/ui/floating/Modal.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { PasswordExpirationDialog } from "./PasswordExpirationDialog.ts";
import { PasswordFields } from "./PasswordFields.tsx";
import "./password-expiration-dialog.css";

export function PasswordExpirationDialogView({
  expiration,
}: {
  expiration: PasswordExpirationDialog;
}) {
  const texts = useTexts();
  const messageId = useId();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void expiration.save();
  };
  return (
    <Modal
      className="password-expiration-layer"
      aria-label={texts.IDS_DLG_TTL_EDIT_PASSWORD}
      aria-describedby={messageId}
      onDismiss={expiration.isRequired ? undefined : expiration.dismiss}
    >
      <form className="password-expiration" onSubmit={submit}>
        <p id={messageId} data-item-id="passwordResetMsg">
          <Markup text={expiration.message} />
        </p>
        <PasswordFields passwordChange={expiration.passwordChange} />
        <footer className="password-expiration-buttons">
          <Button
            data-item-id="cancelBtn"
            disabled={expiration.isRequired}
            onPress={expiration.cancel}
          >
            {texts.IDS_BTN_CANCEL_L}
          </Button>
          <Button type="submit" kind="primary" data-item-id="save">
            {texts.IDS_BTN_OK_O}
          </Button>
        </footer>
      </form>
    </Modal>
  );
}
