import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect } from "react";
import { useFocusedPage } from "../../shared/ui/focus.ts";
import { BackButton } from "../../shared/ui/headers/BackButton.tsx";
import type { App } from "../app/App.ts";
import { MenuButton } from "./menu/MenuButton.tsx";
import type { TabName } from "./Pages.ts";
import { useNarrowScreen } from "./useNarrowScreen.ts";
import "../../shared/ui/headers/standard-header.css";
import "./page.css";

const CLIENT_NAME = "Orvane";

type Props = {
  app: App;
  tab: TabName;
  /** The item id of the toolbar. */
  itemId: string;
  /** The item id of the back button; without one there is none. */
  backId?: string | false;
  title: string;
  /** Where several pages share this place: what the one on show is about. */
  subject?: unknown;
  /**
   * Something that holds the title and can do more than it. Another title is to be another element:
   * screen readers would not notice that what they stand on has a new text.
   */
  heading?: ReactNode;
  /** Takes the place of the whole toolbar. */
  bar?: ReactNode;
  /** Buttons that always stand beside the title. */
  actions?: ReactNode;
  /** Choices for what the page shows. On a phone they lie where the thumb is. */
  tools?: ReactNode;
  children: ReactNode;
};

/** A page of the main screen under its toolbar. */
export const Page = observer(function Page(props: Props) {
  const {
    app,
    tab,
    itemId,
    backId,
    title,
    subject,
    heading,
    bar: otherBar,
    actions,
    tools,
    children,
  } = props;
  const isNarrow = useNarrowScreen();
  const isShown = app.pages.tab === tab && app.viewport.active === "home";
  const content = useFocusedPage(isShown, app, { title, subject, hasOtherBar: Boolean(otherBar) });
  useWindowTitle(title, isShown);
  return (
    <>
      {otherBar || (
        <header className="standard-header page-bar" data-item-id={itemId}>
          <MenuButton app={app} />
          {backId && <BackButton itemId={backId} onPress={app.pages.goBack} />}
          {heading ?? (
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

/** Names the page on show in the browser's tabs and history, and to screen readers. */
function useWindowTitle(title: string, isShown: boolean): void {
  useEffect(() => {
    if (!isShown) return;
    document.title = `${title} – ${CLIENT_NAME}`;
    return () => {
      document.title = CLIENT_NAME;
    };
  }, [title, isShown]);
}
