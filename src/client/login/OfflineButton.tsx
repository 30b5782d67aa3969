import { observer } from "mobx-react-lite";
import { Button } from "../../shared/ui/Button.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Login } from "./Login.ts";

/** Opens the offline copies of dashboards, without a sign-in. */
export const OfflineButton = observer(function OfflineButton({ login }: { login: Login }) {
  return (
    <Button
      kind={login.isOfflineRecommended ? "primary" : "quiet"}
      className="offline-btn"
      data-item-id="offlineButton"
      onPress={login.openOfflineMode}
    >
      {useTexts().OFFLINE}
    </Button>
  );
});
