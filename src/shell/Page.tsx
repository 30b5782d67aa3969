import type { ReactNode } from "react";
import type { App } from "../app/App.ts";
import { IconButton } from "../ui/Icon.tsx";
import { MenuButton } from "./menu/MenuButton.tsx";
import { useNarrowScreen } from "./useNarrowScreen.ts";
import "../ui/headers/standard-header.css";
import "./page.css";

type Props = {
  app: App;
  /** The item id of the toolbar. */
  itemId: string;
  /** The item id of the back button; without one there is none. */
  backId?: string | false;
  /** A plain title, or something that holds one. */
  title: ReactNode;
  /** Buttons that always stand beside the title. */
  actions?: ReactNode;
  /** Choices for what the page shows. On a phone they lie where the thumb is. */
  tools?: ReactNode;
  children: ReactNode;
};

/** A page of the main screen under its toolbar. */
export function Page(props: Props) {
  const { app, itemId, backId, title, actions, tools, children } = props;
  const isNarrow = useNarrowScreen();
  return (
    <>
      <header className="standard-header page-bar" data-item-id={itemId}>
        <MenuButton app={app} />
        {backId && (
          <IconButton
            data-item-id={backId}
            className="back-button"
            src="backg.svg"
            label={app.texts.BACK}
            onPress={app.pages.goBack}
          />
        )}
        {typeof title === "string" ? <h1 className="header-title">{title}</h1> : title}
        {actions}
        {!isNarrow && tools}
      </header>
      {children}
      {isNarrow && tools && <footer className="page-tools">{tools}</footer>}
    </>
  );
}
