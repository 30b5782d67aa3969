import { observer } from "mobx-react-lite";
import { useState } from "react";
import { PageStack, StackedPage } from "../../shared/ui/PageStack.tsx";
import type { Entrance } from "../connection/Entrance.ts";
import type { Login } from "./Login.ts";
import { ServerSettingsPage } from "./ServerSettingsPage.tsx";
import { SignInPage } from "./SignInPage.tsx";
import "./login.css";

type Props = { login: Login; entrance: Entrance };

export const LoginView = observer(function LoginView({ login, entrance }: Props) {
  const isSettingsPage = login.page === "loginSettingsPage";
  // Draw the settings only when needed, because their list of languages makes the device load many fonts.
  const [needsSettings, setNeedsSettings] = useState(isSettingsPage);
  if (isSettingsPage && !needsSettings) setNeedsSettings(true);
  const slide = isSettingsPage ? "left" : "right";
  return (
    <PageStack shownPage={login.page} slide={slide} className="login">
      <StackedPage name="mainLoginPage" className="login-bg">
        <SignInPage login={login} entrance={entrance} />
      </StackedPage>
      <StackedPage name="loginSettingsPage" className="login-location-container">
        {needsSettings && <ServerSettingsPage login={login} entrance={entrance} />}
      </StackedPage>
    </PageStack>
  );
});
