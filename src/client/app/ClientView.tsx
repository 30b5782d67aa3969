import { observer } from "mobx-react-lite";
import { type ComponentType, useEffect, useState } from "react";
import { languageTags } from "../../shared/text/texts.ts";
import { Button } from "../../shared/ui/Button.tsx";
import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { LoadMaskView } from "../../shared/ui/LoadMaskView.tsx";
import { MessageBox } from "../../shared/ui/MessageBox.tsx";
import { TextsProvider, useTexts } from "../../shared/ui/TextsContext.tsx";
import { Toast } from "../../shared/ui/Toast.tsx";
import { keepText } from "../device/keepText.ts";
import { LoginView } from "../login/LoginView.tsx";
import type { App } from "./App.ts";
import type { Client } from "./Client.ts";
import { applyServerStyles, describeStart } from "./serverColours.ts";
import "../../shared/ui/design.css";
import "./client.css";

/** On its own, so that a style sheet that can't be loaded counts as a failure too. */
export async function loadAppView() {
  const [module] = await Promise.all([import("./AppView.tsx"), import("./App.ts")]);
  return module;
}

/** The page that is just being drawn has this long to itself. */
const HEAD_START_MS = 300;

export const ClientView = observer(function ClientView({ client }: { client: Client }) {
  const { device, language, mask, messages, server, texts, user, viewport } = client.entrance;
  const { app } = client;
  const [AppView, setAppView] = useState<ComponentType<{ app: App }>>();

  // Loaded while the user types, not before there is a page to type in; a failure matters only to who
  // is signed in.
  const isSignInNext = viewport.active === "starting" && !user.userCredentialsStored;
  useEffect(() => {
    if (isSignInNext) return;
    const load = () =>
      void loadAppView().then(
        (module) => setAppView(() => module.default),
        () => app && client.missPart(),
      );
    if (app) return load();
    const timer = setTimeout(load, HEAD_START_MS);
    return () => clearTimeout(timer);
  }, [app, client, isSignInNext]);

  useEffect(() => {
    document.documentElement.lang = languageTags[language];
  }, [language]);

  const isPageShown = AppView !== undefined && app !== undefined && app.home.shownTab !== "dummy";
  const isStarting = viewport.active !== "login" && !isPageShown;
  const { css } = server.theme;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours follow from them.
  useEffect(() => {
    if (!isStarting) keepText(device.texts, "startColours", describeStart());
  }, [device, isStarting, css, user.theme]);

  if (client.login.admission.isRefused) {
    return <p className="login-refused">{texts.ROOT_ACCESS_FORBIDDEN}</p>;
  }
  return (
    <TextsProvider texts={texts}>
      <ServerStyles css={css} theme={user.theme} />
      {viewport.active === "login" && <LoginView login={client.login} entrance={client.entrance} />}
      {app && AppView && (
        <div className="client-home" hidden={viewport.active !== "home"}>
          <AppView key={client.appNumber} app={app} />
        </div>
      )}
      {isStarting && (
        <Starting
          hasFailed={client.lacksPart}
          isHeld={mask.isBlocking || messages.box !== undefined}
          reload={client.entrance.device.page.reload}
        />
      )}
      <MessageBox messages={messages} />
      <Toast messages={messages} />
      <LoadMaskView mask={mask} isPageLoading={isStarting} />
    </TextsProvider>
  );
});

/** As long as the first page waits before it offers to try again. */
const PATIENCE_MS = 15_000;

type StartingProps = { hasFailed: boolean; isHeld: boolean; reload: () => void };

/** The same dots from the page's own ones to the first page, whatever is waited for one after the other. */
function Starting({ hasFailed, isHeld, reload }: StartingProps) {
  const texts = useTexts();
  const [isLate, setLate] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  useEffect(() => {
    // Who signs in elsewhere meanwhile, or thinks about a question, may take longer than any server.
    if (isHeld) return setLate(false);
    const timer = setTimeout(setLate, PATIENCE_MS, true);
    return () => clearTimeout(timer);
  }, [isHeld]);
  const isStuck = (hasFailed || isLate) && !isHeld && !isLeaving;
  const tryAgain = () => {
    setLeaving(true);
    reload();
  };
  return (
    <div className="client-starting">
      {!(hasFailed && isStuck) && <LoadingDots />}
      {isStuck && (
        <p role="alert">
          {texts.APP_NOT_LOADED}
          <Button kind="primary" onPress={tryAgain}>
            {texts.TRY_AGAIN}
          </Button>
        </p>
      )}
    </div>
  );
}

/** The server's style sheet stands outside of the client's layers, and so wins over them. */
function ServerStyles({ css, theme }: { css: string; theme: string }) {
  useEffect(() => {
    // Its rules may be about what is inside this class.
    document.documentElement.classList.add(theme);
    const remove = css === "" ? undefined : applyServerStyles(css);
    return () => {
      document.documentElement.classList.remove(theme);
      remove?.();
    };
  }, [css, theme]);
  return null;
}
