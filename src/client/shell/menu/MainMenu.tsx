import { observer } from "mobx-react-lite";
import { Badge } from "../../../shared/ui/Badge.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { FloatingLayer } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import type { App } from "../../app/App.ts";
import { listMenuEntries } from "./mainMenu.ts";
import "./main-menu.css";

export const MainMenu = observer(function MainMenu({ app }: { app: App }) {
  const { pages, texts, user } = app;
  if (!pages.isMenuOpen) return null;
  const close = () => {
    pages.isMenuOpen = false;
  };
  return (
    <FloatingLayer
      label={texts.MENU}
      edge="left"
      itemId="mainMenu"
      className="main-menu"
      onClose={close}
    >
      <div className="main-menu-head">
        <Icon src="loginscreen_logo_landscape.svg" svgClassName="main-menu-logo" />
        <p className="main-menu-place">{user.dataSetName}</p>
      </div>
      <nav>
        {listMenuEntries(app).map((entry) => {
          const isActive = entry.id === pages.tab;
          return (
            <ListRow
              key={entry.id}
              data-item-id={entry.id}
              className={classNames(entry.className, isActive && "active-menu-item")}
              icon={entry.icon}
              text={entry.text}
              end={entry.badge && <Badge text={entry.badge} />}
              aria-current={isActive ? "page" : undefined}
              onPress={() => {
                close();
                entry.open();
              }}
            />
          );
        })}
      </nav>
    </FloatingLayer>
  );
});
