import { observer } from "mobx-react-lite";
import type { Entrance } from "../connection/Entrance.ts";
import { Card, Cards } from "../ui/Cards.tsx";
import { useTexts } from "../ui/TextsContext.tsx";
import type { Login } from "./Login.ts";
import { ServerSettingsPage } from "./ServerSettingsPage.tsx";
import { SignInPage } from "./SignInPage.tsx";
import "./login.css";

type Props = { login: Login; entrance: Entrance };

export const LoginView = observer(function LoginView({ login, entrance }: Props) {
  const texts = useTexts();
  if (login.isRefused) return <p className="login-refused">{texts.ROOT_ACCESS_FORBIDDEN}</p>;
  const slide = login.page === "loginSettingsPage" ? "left" : "right";
  return (
    <Cards shown={login.page} slide={slide} className="login">
      <Card name="mainLoginPage" className="login-bg">
        <SignInPage login={login} entrance={entrance} />
      </Card>
      <Card name="loginSettingsPage" className="login-location-container">
        <ServerSettingsPage login={login} entrance={entrance} />
      </Card>
    </Cards>
  );
});
