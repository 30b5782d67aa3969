import { observer } from "mobx-react-lite";
import type { FormEvent } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { Select } from "../../../shared/ui/fields/Select.tsx";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import type { App } from "../../app/App.ts";
import { listVersionNumbers } from "../../connection/versions.ts";
import { ContactSupportButton } from "../../logging/ContactSupport.tsx";
import { Page } from "../../shell/Page.tsx";
import { ColumnLockOption } from "./ColumnLockOption.tsx";
import { GlobalFilterOptions } from "./GlobalFilterOptions.tsx";
import { PasswordFields } from "./PasswordFields.tsx";
import "./settings-page.css";

export const SettingsPage = observer(function SettingsPage({ app }: { app: App }) {
  const { texts, user } = app;
  const { settings } = app.home;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void settings.savePassword();
  };
  return (
    <Page
      app={app}
      tab="settingsTab"
      itemId="settingsToolbar"
      backId="settingsBackBtn"
      title={texts.SETTINGS}
    >
      <div className="settings" data-item-id="settingButtonPanelId">
        <section className="settings-group settings-user">
          <p>
            <b>{user.userName}</b>
            <br />
            {user.dataSetName}
          </p>
          <Button data-item-id="logoutBtn" onPress={app.session.logOut}>
            {texts.LOG_OUT}
          </Button>
        </section>
        <section className="settings-group">
          <ToggleSwitch
            itemId="layoutMode"
            label={texts.OPEN_IN_SINGLE_MODE}
            checked={settings.isSingleWidgetMode}
            onChange={(isSingleMode) => void settings.setSingleWidgetMode(isSingleMode)}
          />
        </section>
        <form className="settings-group" data-item-id="settingsForm" onSubmit={submit}>
          <fieldset className="settings-password" data-item-id="editPasswordFormPanelId">
            <legend>{texts.IDS_DLG_TTL_EDIT_PASSWORD}</legend>
            <PasswordFields passwordChange={settings.passwordChange} />
          </fieldset>
          <Button
            type="submit"
            kind={settings.passwordChange.isEmpty ? "quiet" : "primary"}
            data-item-id="editPasswordSaveButtonId"
          >
            {texts.IDS_BTN_SAVE_S}
          </Button>
        </form>
        <ColumnLockOption app={app} />
        {settings.currencies.length > 0 && (
          <section className="settings-group">
            <Select
              data-item-id="currencyTableField"
              label={texts.IDS_BTN_CURRENCY_TABLE_R}
              placeholder={texts.PLEASE_SELECT}
              options={settings.currencies.map(({ id, description }) => ({
                value: String(id),
                text: description,
              }))}
              value={settings.currencyId}
              onChange={(id) => void settings.setCurrency(id)}
            />
          </section>
        )}
        {app.locations.canToggleLocationService && (
          <section className="settings-group">
            <ToggleSwitch
              itemId="locationtoggle"
              className="location-container"
              label={texts.IDS_LOCATION}
              checked={app.locations.isLocationServiceOn}
              onChange={app.locations.setLocationServiceOn}
            />
          </section>
        )}
        <GlobalFilterOptions app={app} />
        <ContactSupportButton entrance={app.entrance} />
        <ul className="settings-versions" data-item-id="versionInfo">
          {listVersionNumbers(app.entrance).map(({ name, version }) => (
            <li key={name}>
              <b>{name}</b>: {version}
            </li>
          ))}
        </ul>
      </div>
    </Page>
  );
});
