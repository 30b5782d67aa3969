import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Currency, LoginResponse } from "../../connection/session/LoginResponse.ts";
import { LAYOUT_MODE, type User } from "../../connection/User.ts";
import { PasswordChange } from "./PasswordChange.ts";
import { PasswordExpirationDialog } from "./PasswordExpirationDialog.ts";

/** The state of the settings page, and the message about an expired password. */
export class Settings {
  readonly #app: App;
  #lastResponse: LoginResponse | undefined;
  readonly passwordChange: PasswordChange;
  passwordExpiration: PasswordExpirationDialog | undefined = undefined;
  newCurrencyId: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    this.passwordChange = new PasswordChange(app);
    observeFields(this);
  }

  /** Whether dashboards open with one widget enlarged to the whole page. */
  get isSingleWidgetMode(): boolean {
    return this.#app.user.layoutMode === LAYOUT_MODE.SINGLE;
  }

  get currencies(): readonly Currency[] {
    return this.#app.session.response?.currencies ?? [];
  }

  get currencyId(): string {
    return this.newCurrencyId ?? String(this.#app.session.response?.selectedCurrencyId ?? "");
  }

  /** Call after each sign-in. Asks for a new password if the server requires one. */
  applyLoginResponse(response: LoginResponse): void {
    // If only the connection was lost, and not the session, this is the same response as before. The user has
    // already seen its message.
    if (response === this.#lastResponse) return;
    this.#lastResponse = response;
    const { passwordResetMsg, requiresPasswordReset } = response;
    this.newCurrencyId = undefined;
    // The user may be typing a new password while the session is renewed. Keep the text.
    const unfinishedChange = this.passwordExpiration?.passwordChange;
    // Compare with undefined, because the message may be empty although the server requires a new password.
    this.passwordExpiration =
      passwordResetMsg === undefined
        ? undefined
        : new PasswordExpirationDialog(
            this.#app,
            passwordResetMsg,
            requiresPasswordReset,
            unfinishedChange,
          );
  }

  async setSingleWidgetMode(isSingleMode: boolean): Promise<void> {
    const layoutMode = isSingleMode ? LAYOUT_MODE.SINGLE : LAYOUT_MODE.NORMAL;
    await this.#app.entrance.userStore.update({ layoutMode });
  }

  /** Saves the new password. All other settings are saved as soon as the user changes them. */
  async savePassword(): Promise<void> {
    const { messages, routes, texts } = this.#app;
    const { validationError, isEmpty } = this.passwordChange;
    if (validationError) {
      void messages.alert("", validationError);
      return;
    }
    if (!isEmpty && !(await this.passwordChange.submit())) return;
    void messages.alert("", texts.SETTINGS_UPDATED);
    // Don't leave another page that the user has opened while the answer was loading.
    if (routes.current === "settings") routes.go("home");
  }

  async setCurrency(id: string): Promise<void> {
    const { connection } = this.#app;
    const { currencyId: previousId } = this;
    this.newCurrencyId = id;
    const answer = await connection.requestData(
      { resource: "user", action: "updateCurrencySetting", selectedCurrencyTableId: id },
      {
        acceptsPlainText: true,
        isRepeatable: true,
        ...(previousId && { undo: { selectedCurrencyTableId: previousId } }),
      },
    );
    // If the session was renewed during the request, `applyLoginResponse` has reset the selected currency.
    // Set it again.
    this.newCurrencyId = answer.ok ? id : previousId;
    if (!answer.ok) connection.showFailure(answer);
  }

  /** Sets whether the members' column of a grid stays visible when the user scrolls sideways. */
  async setColumnLock(choice: User["lockColumn"]): Promise<void> {
    await this.#app.entrance.userStore.update({ lockColumn: choice });
  }

  /**
   * Sets whether the user is asked before a dashboard opens with the filters that are locked for all
   * dashboards.
   */
  async setGlobalFilterPrompt(isShown: boolean): Promise<void> {
    await this.#app.entrance.userStore.update({ showGlobalFilterPrompt: isShown });
  }

  clearPasswordFields(): void {
    this.passwordChange.clear();
  }
}
