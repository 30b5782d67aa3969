import { observer } from "mobx-react-lite";
import { type ComponentType, useEffect, useState } from "react";
import { languageTags } from "../../shared/text/texts.ts";
import { Button } from "../../shared/ui/Button.tsx";
import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { LoadMaskView } from "../../shared/ui/LoadMaskView.tsx";
import { MessageBox } from "../../shared/ui/MessageBox.tsx";
import { TextsProvider, useTexts } from "../../shared/ui/TextsContext.tsx";
import { Toast } from "../../shared/ui/Toast.tsx";
import { saveText } from "../device/saveText.ts";
import { LoginView } from "../login/LoginView.tsx";
import type { App } from "./App.ts";
import type { Client } from "./Client.ts";
import { applyServerStyles, getStartColorStyle } from "./serverColors.ts";
import "../../shared/ui/design.css";
import "./client.css";

/**
 * Loads the code of all pages after the sign-in. Callers must handle a rejection. Don't use
 * `import().then(…)` here: Vite changes such calls, so that a failed style sheet goes unnoticed.
 */
export async function loadAppView() {
  const [module] = await Promise.all([import("./AppView.tsx"), import("./App.ts")]);
  return module;
}

/** The other pages start loading this long after the sign-in page, so that they don't delay it. */
const PRELOAD_DELAY_MS = 300;

export const ClientView = observer(function ClientView({ client }: { client: Client }) {
  const { device, language, mask, messages, server, texts, user, mainPage } = client.entrance;
  const { app } = client;
  const [AppView, setAppView] = useState<ComponentType<{ app: App }>>();

  // Load the other pages while the user types the password, but not before the sign-in page is visible.
  const isSignInNext = mainPage.active === "starting" && !user.userCredentialsStored;
  useEffect(() => {
    if (isSignInNext) return;
    const load = () =>
      void loadAppView().then(
        (module) => setAppView(() => module.default),
        () => app && client.reportLoadingFailure(),
      );
    if (app) return load();
    const timer = setTimeout(load, PRELOAD_DELAY_MS);
    return () => clearTimeout(timer);
  }, [app, client, isSignInNext]);

  useEffect(() => {
    document.documentElement.lang = languageTags[language];
  }, [language]);

  const isPageShown = AppView !== undefined && app !== undefined && app.home.shownTab !== "dummy";
  const isStarting = mainPage.active !== "login" && !isPageShown;
  const { css } = server.theme;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours depend on `css` and the theme.
  useEffect(() => {
    if (!isStarting) saveText(device.textStorage, "startColours", getStartColorStyle());
  }, [device, isStarting, css, user.theme]);

  if (client.login.signInRules.isDeviceRefused) {
    return <p className="login-refused">{texts.ROOT_ACCESS_FORBIDDEN}</p>;
  }
  return (
    <TextsProvider texts={texts}>
      <ServerStyles css={css} theme={user.theme} />
      {mainPage.active === "login" && <LoginView login={client.login} entrance={client.entrance} />}
      {app && AppView && (
        <div className="client-home" hidden={mainPage.active !== "home"}>
          <AppView key={client.appNumber} app={app} />
        </div>
      )}
      {isStarting && (
        <StartingPage
          hasFailed={client.hasLoadingFailed}
          isBlocked={mask.isBlocking || messages.box !== undefined}
          reload={client.entrance.device.page.reload}
        />
      )}
      <MessageBox messages={messages} />
      <Toast messages={messages} />
      <LoadMaskView mask={mask} isPageLoading={isStarting} />
    </TextsProvider>
  );
});

/** If there is no page after this time, the user can try again. */
const START_TIMEOUT_MS = 15_000;

type StartingPageProps = { hasFailed: boolean; isBlocked: boolean; reload: () => void };

/**
 * Shows loading dots until the first page is ready. They look like those of the HTML page, so the user
 * notices no change.
 */
function StartingPage({ hasFailed, isBlocked, reload }: StartingPageProps) {
  const texts = useTexts();
  const [isLate, setLate] = useState(false);
  const [isReloading, setLeaving] = useState(false);
  useEffect(() => {
    // Don't offer a reload while a mask or message is shown, because the user may still be signing in.
    if (isBlocked) return setLate(false);
    const timer = setTimeout(setLate, START_TIMEOUT_MS, true);
    return () => clearTimeout(timer);
  }, [isBlocked]);
  const isStuck = (hasFailed || isLate) && !isBlocked && !isReloading;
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

/** The server's style sheet is outside of the client's cascade layers, so its rules take precedence. */
function ServerStyles({ css, theme }: { css: string; theme: string }) {
  useEffect(() => {
    // Some rules in server style sheets only apply inside this class.
    document.documentElement.classList.add(theme);
    const remove = css === "" ? undefined : applyServerStyles(css);
    return () => {
      document.documentElement.classList.remove(theme);
      remove?.();
    };
  }, [css, theme]);
  return null;
}
