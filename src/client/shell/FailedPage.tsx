import { observer } from "mobx-react-lite";
import { Button } from "../../shared/ui/Button.tsx";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import type { App } from "../app/App.ts";
import { Page } from "./Page.tsx";

/** Shown instead of a page that could not be loaded. Lets the user try again. */
export const FailedPage = observer(function FailedPage({ app }: { app: App }) {
  const { pages, routes, texts } = app;
  return (
    <Page
      app={app}
      tab="failedPage"
      itemId="failedToolbar"
      backId="failedBackBtn"
      title={pages.failure.title}
    >
      <EmptyState icon="info.svg" text={pages.failure.message}>
        <Button onPress={routes.openCurrentRoute}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    </Page>
  );
});
