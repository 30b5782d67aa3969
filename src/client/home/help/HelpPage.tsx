import { observer } from "mobx-react-lite";
import { useEffect, useLayoutEffect, useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { usePageFocus } from "../../../shared/ui/focus.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { LoadingDots } from "../../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { useCloseRequest } from "../../../shared/ui/useCloseRequest.ts";
import type { App } from "../../app/App.ts";
import { Page } from "../../shell/Page.tsx";
import "./help-page.css";

/**
 * Shows the help site. A help topic that has opened automatically has no toolbar, only a button to close it.
 */
export const HelpPage = observer(function HelpPage({ app }: { app: App }) {
  const { texts } = app;
  const { address, topic, wasOpened } = app.home.help;
  const bar = usePageFocus(topic !== undefined && app.mainPage.active === "home", app);
  useRestoredFocus(topic !== undefined);
  const isWanted = wasOpened || topic !== undefined;
  const site = isWanted && <HelpSite key={address} app={app} address={address} />;
  if (topic === undefined) {
    return (
      <Page
        app={app}
        tab="helpPage"
        itemId="helpTopBar"
        backId="helpBackBtn"
        title={texts.IDS_BTN_HELP_H}
      >
        {site}
      </Page>
    );
  }
  return (
    <>
      <main className="page-content">
        <h1 className="unseen">{texts.IDS_BTN_HELP_H}</h1>
        {site}
      </main>
      <footer ref={bar} className="help-splash" data-item-id="helpSplashControlBar">
        <CloseButton app={app} />
      </footer>
    </>
  );
});

/** Closes a help topic. Going back does the same, because a topic has no history entry of its own. */
function CloseButton({ app }: { app: App }) {
  const { closeTopic } = app.home.help;
  useCloseRequest(closeTopic);
  useEffect(() => app.layers.registerLayer(closeTopic), [app, closeTopic]);
  return (
    <Button kind="primary" data-item-id="closeSplashHelpButton" onPress={closeTopic}>
      <Icon src="x.svg" />
      {app.texts.IDS_ST_CLOSE_C}
    </Button>
  );
}

function HelpSite({ app, address }: { app: App; address: string }) {
  const { entrance, texts } = app;
  const { help } = entrance.server;
  const [state, setState] = useState<"asked" | "loading" | "shown" | "failed">("asked");
  // If a frame's page can't be loaded, browsers fire no event, and Safari waits forever. Therefore, check
  // first whether the site answers.
  useEffect(() => {
    if (state !== "asked") return;
    const unmounted = new AbortController();
    const checkSite = async () => {
      // If the site has never passed this check, don't rely on it. Some sites only answer requests from
      // frames.
      const isSiteAvailable = !help.isAvailable || (await help.isReachable(unmounted.signal));
      if (!unmounted.signal.aborted) setState(isSiteAvailable ? "loading" : "failed");
    };
    void checkSite();
    return () => unmounted.abort();
  }, [help, state]);
  if (state === "failed") {
    return (
      <div className="help-site">
        <EmptyState icon="info.svg" text={texts.SERVER_UNABLE_TO_RESPOND}>
          <Button onPress={() => setState("asked")}>{texts.IDS_BTN_REFRESH_R}</Button>
        </EmptyState>
      </div>
    );
  }
  return (
    <div className="help-site">
      {state !== "shown" && <LoadingDots />}
      {/* The site may belong to others, so its scripts must not run in the client's origin. */}
      {state !== "asked" && (
        <iframe
          className="help-document"
          data-item-id="helpIFrame"
          title={texts.IDS_BTN_HELP_H}
          src={address}
          sandbox="allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox"
          onLoad={() => setState("shown")}
        />
      )}
    </div>
  );
}

/**
 * When a help topic closes, returns the focus to where it was before. This must be a layout effect, because
 * the next panel opens right afterwards and stores the focused element.
 */
function useRestoredFocus(isCovered: boolean): void {
  useLayoutEffect(() => {
    const { activeElement, body } = document;
    if (!isCovered || !(activeElement instanceof HTMLElement) || activeElement === body) return;
    return () => activeElement.focus({ preventScroll: true });
  }, [isCovered]);
}
