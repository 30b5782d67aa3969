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
export const DateSetupHeader = observer(function DateSetupHeader({ dialog, onBack }: Props) {
  const { canRenameSetup, setNewSetupName, newSetupName, currentSetup } = dialog;
  const texts = useTexts();
  const name = currentSetup?.editor.customName ?? "";
  if (currentSetup && newSetupName !== undefined) return <NameField dialog={dialog} name={name} />;
  return (
    <SimpleHeader title={name || texts.IDS_ST_DATE_RANGE} onBack={onBack}>
      {currentSetup && canRenameSetup && (
        <IconButton
          data-item-id="customNameEditButton"
          src="editg.svg"
          label={texts.IDS_BTN_RENAME_R}
          onPress={() => setNewSetupName("")}
        />
      )}
    </SimpleHeader>
  );
});

type NameProps = { dialog: DateDialog; name: string };

/** The field for a new name. If the user leaves it empty, the server chooses a name. */
const NameField = observer(function NameField({ dialog, name }: NameProps) {
  const { setNewSetupName, newSetupName, submitSetupName } = dialog;
  const texts = useTexts();
  const cancelRenaming = () => setNewSetupName(undefined);
  return (
    <form
      className="standard-header"
      onSubmit={(event) => {
        event.preventDefault();
        void submitSetupName();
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
        value={newSetupName ?? ""}
        onInput={(event) => setNewSetupName(event.currentTarget.value)}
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
