import type { App } from "../../app/App.ts";
import { PasswordChange } from "./PasswordChange.ts";

/** Asks for a new password because the old one has expired, or will expire soon. */
export class PasswordExpirationDialog {
  readonly #app: App;
  /** Why the user needs a new password. The server's text, which may contain simple HTML. */
  readonly message: string;
  /** The user must enter a new password before they can continue. */
  readonly isRequired: boolean;
  readonly passwordChange: PasswordChange;

  constructor(app: App, message: string, isRequired = false, password = new PasswordChange(app)) {
    this.#app = app;
    this.message = message;
    this.isRequired = isRequired;
    this.passwordChange = password;
  }

  readonly save = async (): Promise<void> => {
    const { messages, texts } = this.#app;
    const { validationError, isEmpty } = this.passwordChange;
    if (validationError || isEmpty)
      void messages.alert("", validationError ?? texts.NEW_PASS_FIELD_EMPTY);
    else if (await this.passwordChange.submit()) this.#close();
  };

  readonly cancel = (): void => {
    if (!this.isRequired) this.#close();
  };

  /**
   * Call when the user taps beside the dialog. Asks before a typed password is lost, because the user may
   * only have wanted to close the keyboard.
   */
  readonly dismiss = async (): Promise<void> => {
    if (this.passwordChange.isEmpty || (await this.#app.messages.confirmDiscard())) this.cancel();
  };

  #close(): void {
    const { help, settings } = this.#app.home;
    settings.passwordExpiration = undefined;
    // The first help topic has waited until this dialog is closed, so that new users see one thing at a time.
    void help.showTopicOnFirstVisit("home");
  }
}
