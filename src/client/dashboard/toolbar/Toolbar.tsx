import { useRef, useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Floating } from "../../../shared/ui/floating/Floating.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { useNarrowScreen } from "../../shell/useNarrowScreen.ts";
import type { ToolbarItem } from "./toolbarItems.ts";
import "./toolbar.css";

type Props = { items: readonly ToolbarItem[] };

/** The commands beside a dashboard's title. Where there is no room for them, a menu holds them. */
export function Toolbar({ items }: Props) {
  const isNarrow = useNarrowScreen();
  if (isNarrow) return items.length > 0 && <ToolbarMenu items={items} />;
  return items.map((item) => <ItemButton key={item.itemId} item={item} />);
}

function ToolbarMenu({ items }: Props) {
  const texts = useTexts();
  const [isOpen, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  const close = () => setOpen(false);
  // The main menu stands in the same bar.
  const label = `${texts.MENU}: ${texts.DASHBOARD}`;
  return (
    <>
      <Button
        ref={opener}
        kind="text"
        className="toolbar-menu-button"
        data-item-id="dashboardMenuButton"
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onPress={() => setOpen(true)}
      >
        {texts.MENU}
      </Button>
      {isOpen && (
        <Floating
          label={label}
          itemId="dashboardMenu"
          className="toolbar-menu"
          target={opener.current}
          alignment="tr-tr"
          onClose={close}
        >
          {items.map((item) => (
            <ItemButton key={item.itemId} item={item} onPressed={close} />
          ))}
        </Floating>
      )}
    </>
  );
}

type ItemProps = { item: ToolbarItem; onPressed?: () => void };

function ItemButton({ item, onPressed }: ItemProps) {
  const { itemId, text, icon, iconClassName, className, isOn, onPress } = item;
  const press = () => {
    onPressed?.();
    onPress();
  };
  const shared = { "data-item-id": itemId, "aria-pressed": isOn, onPress: press };
  if (icon === undefined) {
    return (
      <Button kind="text" className="toolbar-text" {...shared}>
        {text}
      </Button>
    );
  }
  return (
    <IconButton
      {...shared}
      className={classNames("toolbar-icon", className)}
      src={icon}
      label={text}
      iconClassName={iconClassName}
    />
  );
}
