import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Currency, LoginResponse } from "../../connection/session/LoginResponse.ts";
import { LAYOUT_MODE, type User } from "../../connection/User.ts";
import { PasswordChange } from "./PasswordChange.ts";
import { PasswordExpiration } from "./PasswordExpiration.ts";

/** What the user can set, and the versions that support asks for. */
export class Settings {
  readonly #app: App;
  #welcomed: LoginResponse | undefined;
  readonly password: PasswordChange;
  /** Asks for a new password after the sign-in. */
  expiration: PasswordExpiration | undefined = undefined;
  chosenCurrencyId: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    this.password = new PasswordChange(app);
    observeFields(this);
  }

  /** Dashboards open with one widget on the whole page. */
  get isSingleMode(): boolean {
    return this.#app.user.layoutMode === LAYOUT_MODE.SINGLE;
  }

  get currencies(): readonly Currency[] {
    return this.#app.session.response?.currencies ?? [];
  }

  get currencyId(): string {
    return this.chosenCurrencyId ?? String(this.#app.session.response?.selectedCurrencyId ?? "");
  }

  /** After a sign-in, asks for a new password if the server wants one. */
  welcome(response: LoginResponse): void {
    // The line was lost, but not the session: all has been said.
    if (response === this.#welcomed) return;
    this.#welcomed = response;
    const { passwordResetMsg, requiresPasswordReset } = response;
    this.chosenCurrencyId = undefined;
    // When only the session was renewed, somebody may be typing the new one.
    const typed = this.expiration?.password;
    // An empty message asks for a new password too.
    this.expiration =
      passwordResetMsg === undefined
        ? undefined
        : new PasswordExpiration(this.#app, passwordResetMsg, requiresPasswordReset, typed);
  }

  async setSingleMode(isSingleMode: boolean): Promise<void> {
    const layoutMode = isSingleMode ? LAYOUT_MODE.SINGLE : LAYOUT_MODE.NORMAL;
    await this.#app.entrance.store.keep({ layoutMode });
  }

  /** Changes the password; all else on the page counts as soon as it is chosen. */
  async save(): Promise<void> {
    const { messages, routes, texts } = this.#app;
    const { fault, isBlank } = this.password;
    if (fault) {
      void messages.alert("", fault);
      return;
    }
    if (!isBlank && !(await this.password.submit())) return;
    void messages.alert("", texts.SETTINGS_UPDATED);
    // Who did not wait for the answer is elsewhere by now.
    if (routes.current === "settings") routes.go("home");
  }

  async chooseCurrency(id: string): Promise<void> {
    const { connection } = this.#app;
    const { currencyId: before } = this;
    this.chosenCurrencyId = id;
    const answer = await connection.requestData(
      { resource: "user", action: "updateCurrencySetting", selectedCurrencyTableId: id },
      {
        isStatusEnough: true,
        isRepeatable: true,
        ...(before && { undo: { selectedCurrencyTableId: before } }),
      },
    );
    // With another session come the settings of before.
    this.chosenCurrencyId = answer.ok ? id : before;
    if (!answer.ok) connection.showFailure(answer);
  }

  /** Keeps the column of the members in view while a grid scrolls sideways: from now on. */
  async lockColumns(choice: User["lockColumn"]): Promise<void> {
    await this.#app.entrance.store.keep({ lockColumn: choice });
  }

  /** Whether the user is asked before a dashboard opens with the filters that are locked for all. */
  async setGlobalFilterPrompt(isShown: boolean): Promise<void> {
    await this.#app.entrance.store.keep({ showGlobalFilterPrompt: isShown });
  }

  async logOut(): Promise<void> {
    await this.#app.session.logout({ isFromUser: true });
  }

  /** Drops what was not saved. */
  reset(): void {
    this.password.clear();
  }
}
