import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import { type Failure, isRefusal } from "../../connection/Failure.ts";

export class PasswordChange {
  readonly #app: App;
  oldPassword = "";
  newPassword = "";
  newPasswordRepeated = "";
  /** The last new password that was sent without getting an answer. */
  #unconfirmedPassword: string | undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get userName(): string {
    return this.#app.user.userName;
  }

  get isEmpty(): boolean {
    return this.oldPassword === "" && this.newPassword === "";
  }

  /**
   * The first error in the fields, as a text for the user. Undefined if there is none, or if all fields are
   * empty.
   */
  get validationError(): string | undefined {
    const { texts } = this.#app;
    const { oldPassword, newPassword, newPasswordRepeated } = this;
    if (oldPassword === "" && newPassword !== "") return texts.OLD_PASS_FIELD_EMPTY;
    if (newPassword === "" && oldPassword !== "") return texts.NEW_PASS_FIELD_EMPTY;
    if (newPassword !== "" && newPasswordRepeated === "") return texts.RETYPE_PASS_FIELD_EMPTY;
    if (newPassword !== newPasswordRepeated) return texts.RETYPE_PASS_NOT_MATCH;
    return undefined;
  }

  /** Sends the new password. If the server refuses it, shows the reason and returns false. */
  async submit(): Promise<boolean> {
    const { connection } = this.#app;
    const { oldPassword, newPassword } = this;
    // Encoded twice, because the server decodes these values twice.
    const answer = await connection.requestData(
      {
        resource: "user",
        action: "changePassword",
        password: encodeURIComponent(oldPassword),
        newPassword: encodeURIComponent(newPassword),
      },
      { acceptsPlainText: true, isIrreversible: true },
    );
    if (!answer.ok && !(await this.#isPasswordAlreadyChanged(newPassword, answer))) {
      connection.showFailure(answer);
      return false;
    }
    await this.#storeForNextSignIn(newPassword);
    this.clear();
    return true;
  }

  clear(): void {
    this.oldPassword = "";
    this.newPassword = "";
    this.newPasswordRepeated = "";
  }

  /**
   * If the answer to the first attempt was lost, the server may have changed the password already. It then
   * refuses the second attempt, because the old password is wrong. Signing in with the new one shows whether
   * it is valid.
   */
  async #isPasswordAlreadyChanged(password: string, failure: Failure): Promise<boolean> {
    const isRepeated = this.#unconfirmedPassword === password;
    this.#unconfirmedPassword = isRefusal(failure) ? undefined : password;
    if (!isRepeated || !isRefusal(failure)) return false;
    const { ok } = await this.#app.session.signIn({ userName: this.userName, password });
    return ok;
  }

  async #storeForNextSignIn(password: string): Promise<void> {
    const { credentials, server, user } = this.#app.entrance;
    const stored = await credentials.read(server.dataSetKey);
    // Another user may have signed in in another tab. Don't replace their password.
    const { userName } = user;
    if (stored?.userName !== userName) return;
    await credentials.save(server.dataSetKey, { userName, password });
  }
}
