import { useRef, useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { FloatingLayer } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { Icon, IconButton } from "../../../shared/ui/Icon.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { useIsNarrowScreen } from "../../shell/useIsNarrowScreen.ts";
import type { ToolbarItem } from "./listToolbarItems.ts";
import "./toolbar.css";

type Props = {
  items: readonly ToolbarItem[];
  /** The subject of the buttons, such as "Dashboard". Screen readers read it with the name of the menu. */
  label: string;
};

/** The buttons beside the title of a page. On a narrow screen, most of them are in a menu. */
export function Toolbar({ items, label }: Props) {
  const isNarrow = useIsNarrowScreen();
  const others = items.filter(({ isMain }) => !isMain);
  // With a single button, a menu would save no space, and cost a second tap.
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
  // Without the label, this menu would have nearly the same name as the main menu in the same bar.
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
        <FloatingLayer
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
        </FloatingLayer>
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
      isLabelVisible
      className={classNames("toolbar-icon", className)}
      src={icon}
      label={text}
      iconClassName={iconClassName}
    />
  );
}
