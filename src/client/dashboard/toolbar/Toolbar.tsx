import { useRef, useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Floating } from "../../../shared/ui/floating/Floating.tsx";
import { Icon, IconButton } from "../../../shared/ui/Icon.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { useNarrowScreen } from "../../shell/useNarrowScreen.ts";
import type { ToolbarItem } from "./toolbarItems.ts";
import "./toolbar.css";

type Props = {
  items: readonly ToolbarItem[];
  /** What the commands are about, for screen readers. */
  label: string;
};

/** The commands beside a page's title. Where there is no room for them, a menu holds them. */
export function Toolbar({ items, label }: Props) {
  const isNarrow = useNarrowScreen();
  const others = items.filter(({ isMain }) => !isMain);
  // For a single command, a menu is only one tap more.
  const hasMenu = isNarrow && others.length > 1;
  const shown = hasMenu ? items.filter(({ isMain }) => isMain) : items;
  return (
    <>
      {shown.map((item) => (
        <ItemButton key={item.itemId} item={item} />
      ))}
      {hasMenu && <ToolbarMenu items={others} label={label} />}
    </>
  );
}

function ToolbarMenu({ items, label }: Props) {
  const texts = useTexts();
  const [isOpen, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const close = () => setOpen(false);
  // The main menu stands in the same bar.
  const name = `${texts.MENU}: ${label}`;
  return (
    <>
      <Button
        ref={opener}
        kind="text"
        className="toolbar-menu-button"
        data-item-id="dashboardMenuButton"
        aria-label={name}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onPress={() => setOpen(true)}
      >
        {texts.MENU}
      </Button>
      {isOpen && (
        <Floating
          label={name}
          itemId="dashboardMenu"
          className="toolbar-menu"
          target={opener.current}
          alignment="tr-tr"
          onClose={close}
        >
          {items.map(({ itemId, text, icon, isOn, isDisabled, onPress }) => (
            <ListRow
              key={itemId}
              data-item-id={itemId}
              icon={icon}
              text={text}
              end={isOn && <Icon src="check.svg" />}
              aria-pressed={isOn}
              disabled={isDisabled}
              onPress={() => {
                close();
                onPress();
              }}
            />
          ))}
        </Floating>
      )}
    </>
  );
}

function ItemButton({ item }: { item: ToolbarItem }) {
  const { itemId, text, icon, iconClassName, className, isMain, isOn, isDisabled, onPress } = item;
  const shared = { "data-item-id": itemId, "aria-pressed": isOn, disabled: isDisabled, onPress };
  if (icon === undefined) {
    return (
      <Button kind={isMain ? "primary" : "text"} className="toolbar-text" {...shared}>
        {text}
      </Button>
    );
  }
  return (
    <IconButton
      {...shared}
      isNamed
      className={classNames("toolbar-icon", className)}
      src={icon}
      label={text}
      iconClassName={iconClassName}
    />
  );
}
