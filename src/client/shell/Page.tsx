import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect } from "react";
import { usePageFocus } from "../../shared/ui/focus.ts";
import { BackButton } from "../../shared/ui/headers/BackButton.tsx";
import type { App } from "../app/App.ts";
import { MenuButton } from "./menu/MenuButton.tsx";
import type { TabName } from "./Pages.ts";
import { useIsNarrowScreen } from "./useIsNarrowScreen.ts";
import "../../shared/ui/headers/standard-header.css";
import "./page.css";

const CLIENT_NAME = "Orvane";

type Props = {
  app: App;
  tab: TabName;
  /** The `data-item-id` of the toolbar. */
  itemId: string;
  /** The `data-item-id` of the back button. Without it, there is no back button. */
  backId?: string | false;
  title: string;
  /**
   * Identifies the page if several pages share this tab. When it changes, the focus moves to the new page.
   */
  subject?: unknown;
  /**
   * Replaces the title, for example with one that is also a button. It needs a new DOM element when its text
   * changes, because screen readers don't notice changed text in a focused element.
   */
  titleElement?: ReactNode;
  /** Replaces the whole toolbar. */
  toolbar?: ReactNode;
  /** Buttons that are always beside the title. */
  actions?: ReactNode;
  /** Controls for what the page shows. On a phone, they are at the bottom, where the thumb reaches them. */
  tools?: ReactNode;
  children: ReactNode;
};

export const Page = observer(function Page(props: Props) {
  const {
    app,
    tab,
    itemId,
    backId,
    title,
    subject,
    titleElement,
    toolbar: otherBar,
    actions,
    tools,
    children,
  } = props;
  const isNarrow = useIsNarrowScreen();
  const isShown = app.pages.tab === tab && app.mainPage.active === "home";
  const content = usePageFocus(isShown, app, {
    title,
    subject,
    hasOtherToolbar: Boolean(otherBar),
  });
  useWindowTitle(title, isShown);
  return (
    <>
      {otherBar || (
        <header className="standard-header page-bar" data-item-id={itemId}>
          <MenuButton app={app} />
          {backId && <BackButton itemId={backId} onPress={app.pages.goBack} />}
          {titleElement ?? (
            <h1 key={title} className="header-title header-title-long">
              {title}
            </h1>
          )}
          {actions}
          {!isNarrow && tools}
        </header>
      )}
      <main ref={content} className="page-content">
        {children}
      </main>
      {isNarrow && tools && <footer className="page-tools">{tools}</footer>}
    </>
  );
});

/** The title appears in the browser's tabs and history, and screen readers read it. */
function useWindowTitle(title: string, isShown: boolean): void {
  useEffect(() => {
    if (!isShown) return;
    document.title = `${title} – ${CLIENT_NAME}`;
    return () => {
      document.title = CLIENT_NAME;
    };
  }, [title, isShown]);
}
