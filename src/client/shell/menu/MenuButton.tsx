import { observer } from "mobx-react-lite";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import type { App } from "../../app/App.ts";

export const MenuButton = observer(function MenuButton({ app }: { app: App }) {
  const { alerts, pages, texts } = app;
  return (
    <IconButton
      data-item-id="mainMenuBtn"
      className="main-menu-btn menu-btn"
      iconClassName="open-menu-icon"
      svgClassName="orvane-menu-icon"
      src="orvane-menub.svg"
      label={texts.MENU}
      badge={alerts.badgeText}
      aria-haspopup="dialog"
      aria-expanded={pages.isMenuOpen}
      onPress={() => {
        pages.isMenuOpen = true;
      }}
    />
  );
});
