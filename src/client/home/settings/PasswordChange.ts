import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import { type Failure, isRefusal } from "../../connection/Failure.ts";

/** The fields by which a user changes the password. */
export class PasswordChange {
  readonly #app: App;
  oldPassword = "";
  newPassword = "";
  newPasswordRepeated = "";
  /** The new password to which no answer has come. */
  #unheard: string | undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  /** Whose password it is. */
  get userName(): string {
    return this.#app.user.userName;
  }

  get isBlank(): boolean {
    return this.oldPassword === "" && this.newPassword === "";
  }

  /** Tells what is wrong with the fields; undefined for nothing, which all blank ones are too. */
  get fault(): string | undefined {
    const { texts } = this.#app;
    const { oldPassword, newPassword, newPasswordRepeated } = this;
    if (oldPassword === "" && newPassword !== "") return texts.OLD_PASS_FIELD_EMPTY;
    if (newPassword === "" && oldPassword !== "") return texts.NEW_PASS_FIELD_EMPTY;
    if (newPassword !== "" && newPasswordRepeated === "") return texts.RETYPE_PASS_FIELD_EMPTY;
    if (newPassword !== newPasswordRepeated) return texts.RETYPE_PASS_NOT_MATCH;
    return undefined;
  }

  /** Sends the new password and tells whether the server took it; if not, the user learns why. */
  async submit(): Promise<boolean> {
    const { connection } = this.#app;
    const { oldPassword, newPassword } = this;
    // The server decodes these values once more than the form that carries them.
    const answer = await connection.requestData(
      {
        resource: "user",
        action: "changePassword",
        password: encodeURIComponent(oldPassword),
        newPassword: encodeURIComponent(newPassword),
      },
      { isStatusEnough: true, isFinal: true },
    );
    if (!answer.ok && !(await this.#isInForce(newPassword, answer))) {
      connection.showFailure(answer);
      return false;
    }
    await this.#renewCredentials(newPassword);
    this.clear();
    return true;
  }

  clear(): void {
    this.oldPassword = "";
    this.newPassword = "";
    this.newPasswordRepeated = "";
  }

  /**
   * Who tries again what the server has done unheard is told that the old password is wrong. Whether the new
   * one holds, a sign-in tells.
   */
  async #isInForce(password: string, failure: Failure): Promise<boolean> {
    const isAgain = this.#unheard === password;
    this.#unheard = isRefusal(failure) ? undefined : password;
    if (!isAgain || !isRefusal(failure)) return false;
    const { ok } = await this.#app.session.signIn({ userName: this.userName, password });
    return ok;
  }

  /** The next automatic sign-in is to send the new password. */
  async #renewCredentials(password: string): Promise<void> {
    const { credentials, server, user } = this.#app.entrance;
    const stored = await credentials.read(server.key);
    // In another tab, somebody else may have signed in.
    const { userName } = user;
    if (stored?.userName !== userName) return;
    await credentials.keep(server.key, { userName, password });
  }
}
