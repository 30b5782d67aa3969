import { observer } from "mobx-react-lite";
import type { FormEvent, KeyboardEvent } from "react";
import { languageOptions } from "../../shared/text/texts.ts";
import { Button } from "../../shared/ui/Button.tsx";
import { Select } from "../../shared/ui/fields/Select.tsx";
import { TextField } from "../../shared/ui/fields/TextField.tsx";
import { usePageFocus } from "../../shared/ui/focus.ts";
import { IconButton } from "../../shared/ui/Icon.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Entrance } from "../connection/Entrance.ts";
import type { Login } from "./Login.ts";
import { OfflineButton } from "./OfflineButton.tsx";

const EXAMPLE_ADDRESS = "dashboards.example.com/orvane";

type Props = { login: Login; entrance: Entrance };

export const ServerSettingsPage = observer(function ServerSettingsPage(props: Props) {
  const { login, entrance } = props;
  const { device, language, server } = entrance;
  const texts = useTexts();
  const page = usePageFocus(login.page === "loginSettingsPage", entrance);
  const isReady = server.status === "ready";
  // Tapping the button moves the focus out of the address field, which connects to the new server. The button
  // must stay enabled while that is running.
  const canApply = isReady || server.status === "asking";
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void login.confirmServerSettings();
  };
  // Browsers ignore the Enter key while the submit button is disabled, so handle it here.
  const connectOnEnter = ({ key }: KeyboardEvent) => {
    if (key === "Enter" && !canApply) void login.reconnectToServer();
  };
  return (
    <main ref={page} className="login-page">
      <form className="login-panel login-url-page" onSubmit={submit}>
        <div className="login-url-form">
          <div className="enter-location-text">
            <Select
              className="select-lang"
              data-item-id="language"
              label={texts.LANGUAGE}
              options={languageOptions}
              value={language}
              onChange={login.changeLanguage}
            />
            <h1 className="enter-location-title">{texts.ENTER_LOCATION}</h1>
            {server.isUnavailable && (
              <p role="alert" className="login-location-error" data-item-id="locationErrorLabel">
                {texts.SERVER_UNABLE_TO_RESPOND}
              </p>
            )}
            <TextField
              className="popup-textfield"
              data-item-id="serverURL"
              inputMode="url"
              name="serverURL"
              autoComplete="on"
              label={texts.URL}
              value={login.address}
              onChange={login.enterAddress}
              onKeyDown={connectOnEnter}
              // Connect when the user leaves the field, but not when the whole window loses the focus: they
              // may be looking up the address. There is no mask, because it would catch the user's next tap.
              onBlur={() => document.hasFocus() && void login.connectToEnteredAddress()}
              enterKeyHint="go"
            />
            <p className="login-location-detail">
              {texts.ENTER_LOCATION_MESSAGE} <b>{EXAMPLE_ADDRESS}</b>
            </p>
            <div className="server-row login-field-box">
              <Select
                className="server-selectfield"
                data-item-id="server"
                label={texts.IDS_ST_USERDATA_SERVER}
                placeholder={
                  server.status === "asking" ? texts.LOADING : texts.IDS_ST_USERDATA_SERVER
                }
                options={server.dataSets.map((text, index) => ({ text, value: String(index) }))}
                value={isReady ? String(server.dataSetIndex ?? "") : ""}
                disabled={!isReady}
                onChange={(value) => void login.selectDataSet(Number(value))}
              />
              <IconButton
                className="login-refresh-icon"
                data-item-id="refreshServerListBtn"
                src="refresh.svg"
                label={texts.IDS_BTN_REFRESH_R}
                onPress={() => void login.reconnectToServer()}
              />
            </div>
          </div>
        </div>
        <div className="login-buttons location-bottom-buttons">
          <Button
            type="submit"
            kind={canApply ? "primary" : "quiet"}
            className="login-btn-apply"
            data-item-id="locationOkButton"
            disabled={!canApply}
          >
            {texts.IDS_BTN_APPLY_A}
          </Button>
          <OfflineButton login={login} />
        </div>
      </form>
      <footer className="login-footer app-info-container">
        <p>
          <b>{texts.VERSION_MOBILE_APP}</b>: {device.app.version}
          <br />
          <b>{texts.VERSION_MOBILE_BUILD}</b>: {device.app.build}
        </p>
      </footer>
    </main>
  );
});
