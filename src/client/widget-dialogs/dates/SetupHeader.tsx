import { observer } from "mobx-react-lite";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { DateDialog } from "./DateDialog.ts";
import "../../../shared/ui/headers/search-header.css";

type Props = { dialog: DateDialog; onBack: (() => void) | undefined };

/**
 * Shows the name of a date setup. If the widget can have several date setups, the user can change the name.
 */
export const SetupHeader = observer(function SetupHeader({ dialog, onBack }: Props) {
  const { canRename, setNewName, newName, currentSetup } = dialog;
  const texts = useTexts();
  const name = currentSetup?.menu.customName ?? "";
  if (currentSetup && newName !== undefined) return <NameField dialog={dialog} name={name} />;
  return (
    <SimpleHeader title={name || texts.IDS_ST_DATE_RANGE} onBack={onBack}>
      {currentSetup && canRename && (
        <IconButton
          data-item-id="customNameEditButton"
          src="editg.svg"
          label={texts.IDS_BTN_RENAME_R}
          onPress={() => setNewName("")}
        />
      )}
    </SimpleHeader>
  );
});

type NameProps = { dialog: DateDialog; name: string };

/** The field for a new name. If the user leaves it empty, the server chooses a name. */
const NameField = observer(function NameField({ dialog, name }: NameProps) {
  const { setNewName, newName, submitNewName } = dialog;
  const texts = useTexts();
  const cancelRenaming = () => setNewName(undefined);
  return (
    <form
      className="standard-header"
      onSubmit={(event) => {
        event.preventDefault();
        void submitNewName();
      }}
    >
      <input
        type="text"
        enterKeyHint="done"
        className="header-title header-text-input"
        data-item-id="customNameEditField"
        aria-label={texts.IDS_BTN_RENAME_R}
        placeholder={name}
        // biome-ignore lint/a11y/noAutofocus: the field replaces the button that the user has just tapped.
        autoFocus
        value={newName ?? ""}
        onInput={(event) => setNewName(event.currentTarget.value)}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // Escape only cancels the renaming. Without this, it would also close the panel.
          event.preventDefault();
          cancelRenaming();
        }}
      />
      <IconButton
        type="submit"
        data-item-id="customNameConfirmChangeButton"
        src="check.svg"
        label={texts.DONE}
      />
      <IconButton
        data-item-id="customNameCancelChangeButton"
        src="x.svg"
        label={texts.IDS_BTN_CANCEL_C}
        onPress={cancelRenaming}
      />
    </form>
  );
});
