import { observer } from "mobx-react-lite";
import type { FormEvent } from "react";
import { Button } from "../../shared/ui/Button.tsx";
import { CheckBox } from "../../shared/ui/fields/CheckBox.tsx";
import { focusNextEmptyField } from "../../shared/ui/fields/focusNextEmptyField.ts";
import { PasswordField } from "../../shared/ui/fields/PasswordField.tsx";
import { TextField } from "../../shared/ui/fields/TextField.tsx";
import { usePageFocus } from "../../shared/ui/focus.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { Markup } from "../../shared/ui/Markup.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Entrance } from "../connection/Entrance.ts";
import { ContactSupportLink } from "../logging/ContactSupport.tsx";
import { CurrentDataSetButton } from "./CurrentDataSetButton.tsx";
import type { Login } from "./Login.ts";
import { OfflineButton } from "./OfflineButton.tsx";

/** Shown instead of a stored password, whatever its length. */
const STORED_PASSWORD = "•••••";

type Props = { login: Login; entrance: Entrance };

export const SignInPage = observer(function SignInPage({ login, entrance }: Props) {
  const texts = useTexts();
  const page = usePageFocus(login.page === "mainLoginPage", entrance);
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    applyAutofill(event.currentTarget, login);
    void login.signIn();
  };
  return (
    <main ref={page} className="login-page">
      <h1 className="unseen">{texts.LOGIN}</h1>
      <form className="login-panel" onSubmit={submit}>
        <Icon
          src="loginscreen_logo_landscape.svg"
          className="login-logo"
          svgClassName="orvane-logo"
        />
        <CurrentDataSetButton login={login} entrance={entrance} />
        <div className="login-fields">
          {login.signInRules.offersPassword && <Credentials login={login} />}
          {login.signInError && !login.isPasswordRefused && (
            <p role="alert" className="login-location-error" data-item-id="refusal">
              <Markup text={login.signInError} />
            </p>
          )}
        </div>
        <div className="remember-me-container">
          {login.signInRules.canRememberUser && (
            <CheckBox
              data-item-id="rememberMe"
              checked={login.rememberMe}
              onChange={(isChecked) => {
                login.rememberMe = isChecked;
              }}
            >
              {texts.KEEP_LOGGED_IN}
            </CheckBox>
          )}
        </div>
        <div className="login-buttons">
          {login.signInRules.offersPassword && (
            <Button
              type="submit"
              kind={login.isOfflineRecommended ? "quiet" : "primary"}
              className="login-btn"
              data-item-id="loginButton"
            >
              {texts.LOGIN}
            </Button>
          )}
          {login.signInRules.offersSingleSignOn && (
            <Button
              kind={
                login.signInRules.offersPassword || login.isOfflineRecommended ? "quiet" : "primary"
              }
              className="login-btn"
              data-item-id="SSOLoginButton"
              onPress={() => void login.signInFederated()}
            >
              {texts.SSO_LOGIN}
            </Button>
          )}
          <OfflineButton login={login} />
        </div>
      </form>
      <footer className="login-footer">
        <div className="login-footer-actions">
          <button type="button" onClick={() => void login.clearStoredCredentials()}>
            <span className="text cleartext">{texts.CLEAR_CACHED_CREDENTIALS}</span>
          </button>
          <ContactSupportLink entrance={entrance} />
        </div>
        <Agreement />
      </footer>
    </main>
  );
});

/** Some password managers fill in both fields without firing an event. */
function applyAutofill(form: HTMLFormElement, login: Login): void {
  const fields = Object.fromEntries(new FormData(form));
  const { username = login.userName, password = login.password } = fields;
  login.enterCredentials({ userName: String(username) });
  login.enterCredentials({ password: String(password) });
}

const Credentials = observer(function Credentials({ login }: { login: Login }) {
  const texts = useTexts();
  return (
    <>
      <div className="login-field-box">
        <TextField
          className="cust-textfield login-user"
          data-item-id="username"
          name="username"
          label={texts.USERNAME}
          value={login.userName}
          onChange={(userName) => login.enterCredentials({ userName })}
          onKeyDown={login.hasStoredPassword ? undefined : focusNextEmptyField}
          autoComplete="username"
          autoCapitalize="none"
          autoCorrect="off"
          enterKeyHint="next"
        />
      </div>
      <div className="login-field-box">
        <PasswordField
          className="cust-textfield login-password"
          data-item-id="password"
          name="password"
          label={texts.PASSWORD}
          value={login.password}
          onChange={(password) => login.enterCredentials({ password })}
          error={login.isPasswordRefused ? login.signInError : undefined}
          placeholder={login.hasStoredPassword ? STORED_PASSWORD : ""}
          autoComplete="current-password"
          enterKeyHint="go"
        />
      </div>
    </>
  );
});

/** Shows the text `MOBILE_LOGIN_AGREEMENT`, with a link in place of its `{0}`. */
function Agreement() {
  const texts = useTexts();
  const [before, after] = texts.MOBILE_LOGIN_AGREEMENT.split("{0}");
  return (
    <p className="login-agreement">
      {before}
      {/* Browsers may show the agreement from their cache for days. The build number makes them load it
         again after an update. */}
      <a href={`agreement.html?${__APP_BUILD__}`} target="_blank" rel="noopener noreferrer">
        {texts.LOGIN_PAGE_LICENSE_AGREEMENT}
      </a>
      {after}
    </p>
  );
}
