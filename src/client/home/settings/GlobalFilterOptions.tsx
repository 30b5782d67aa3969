import { observer } from "mobx-react-lite";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import type { App } from "../../app/App.ts";

/**
 * Lets the user choose whether dashboards open with the filters that are locked for all dashboards, and
 * whether the client asks first.
 */
export const GlobalFilterOptions = observer(function GlobalFilterOptions({ app }: { app: App }) {
  const { filters, home, texts, user } = app;
  const { unlockAllAfterConfirmation, isTurnedOn, isSupported, turnOn } = filters.global;
  if (!isSupported) return null;
  return (
    <section className="settings-group">
      <ToggleSwitch
        itemId="globalfiltertoggle"
        className="global-toggle-container"
        label={texts.GLOBAL_FILTER}
        checked={isTurnedOn}
        onChange={(isOn) => void (isOn ? turnOn() : unlockAllAfterConfirmation())}
      />
      <ToggleSwitch
        itemId="globalfilterprompt"
        className="location-container"
        label={texts.GLOBAL_FILTER_PROMPT}
        checked={user.showGlobalFilterPrompt}
        onChange={(isOn) => void home.settings.setGlobalFilterPrompt(isOn)}
      />
    </section>
  );
});
