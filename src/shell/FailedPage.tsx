import { observer } from "mobx-react-lite";
import type { App } from "../app/App.ts";
import { Button } from "../ui/Button.tsx";
import { EmptyState } from "../ui/lists/EmptyState.tsx";
import { Page } from "./Page.tsx";

/** Stands in for a page that did not come, and lets the user try again. */
export const FailedPage = observer(function FailedPage({ app }: { app: App }) {
  const { pages, routes, texts } = app;
  return (
    <Page app={app} itemId="failedToolbar" backId="failedBackBtn" title={texts.DASHBOARDS}>
      <EmptyState icon="info.svg" text={pages.failure}>
        <Button onPress={routes.run}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    </Page>
  );
});
