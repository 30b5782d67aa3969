import { observer } from "mobx-react-lite";
import { Icon } from "../../shared/ui/Icon.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Entrance } from "../connection/Entrance.ts";
import type { Login } from "./Login.ts";

type Props = { login: Login; entrance: Entrance };

/** Shows the current data set and server. A tap opens the page on which the user can change them. */
export const CurrentDataSetButton = observer(function CurrentDataSet({ login, entrance }: Props) {
  const texts = useTexts();
  return (
    <button
      type="button"
      data-item-id="settingsBtn"
      className="settingsbtn login-place"
      onClick={login.showServerSettings}
    >
      <span>
        <b className="login-place-name">{entrance.user.dataSetName}</b>
        <span className="login-place-address">
          {entrance.server.address.replace(/^https:\/\//i, "")}
        </span>
      </span>
      <Icon src="settingsb.svg" />
      <span className="unseen">{texts.SETTINGS}</span>
    </button>
  );
});
