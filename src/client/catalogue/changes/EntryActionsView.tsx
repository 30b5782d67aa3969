import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { Menu } from "../../../shared/ui/floating/Menu.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import { NamePromptView } from "../../../shared/ui/prompt/NamePromptView.tsx";
import type { EntryActions } from "./EntryActions.ts";

/** Shows the menu of a folder or dashboard, and the prompt for its new name. */
export const EntryActionsView = observer(function EntryActionsView(props: {
  actions: EntryActions;
}) {
  const { closeMenu, menu, renamePrompt } = props.actions;
  const element = menu?.element;
  useEffect(() => {
    if (!element || element.classList.contains("orvane-selected")) return;
    element.classList.add("orvane-selected");
    return () => element.classList.remove("orvane-selected");
  }, [element]);
  return (
    <>
      {menu && (
        <Menu
          title={menu.entry.name}
          itemId="dbOptionsDialog"
          target={menu.element.querySelector(".db-title") ?? menu.element}
          alignment="tl-tr"
          onClose={closeMenu}
        >
          {menu.commands.map(({ itemId, icon, text, run }) => (
            <ListRow
              key={itemId}
              data-item-id={itemId}
              icon={icon}
              text={text}
              onPress={() => {
                closeMenu();
                run();
              }}
            />
          ))}
        </Menu>
      )}
      {renamePrompt && <NamePromptView prompt={renamePrompt} />}
    </>
  );
});
