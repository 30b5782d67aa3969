import { observer } from "mobx-react-lite";
import { useState } from "react";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { DateDialog } from "./DateDialog.ts";
import "../../../shared/ui/headers/search-header.css";

type Props = { dialog: DateDialog; onBack: (() => void) | undefined };

/** The name of the dates, which can be another one where a widget has several. */
export const SetupHeader = observer(function SetupHeader({ dialog, onBack }: Props) {
  const { canRename, opened } = dialog;
  const texts = useTexts();
  const [isNaming, setIsNaming] = useState(false);
  const name = opened?.menu.customName ?? "";
  if (opened && isNaming) {
    const rename = (given: string) => {
      setIsNaming(false);
      opened.menu.rename(given);
    };
    return <NameField name={name} onConfirm={rename} onCancel={() => setIsNaming(false)} />;
  }
  return (
    <SimpleHeader title={name || texts.IDS_ST_DATE_RANGE} onBack={onBack}>
      {opened && canRename && (
        <IconButton
          data-item-id="customNameEditButton"
          src="editg.svg"
          label={texts.IDS_BTN_RENAME_R}
          onPress={() => setIsNaming(true)}
        />
      )}
    </SimpleHeader>
  );
});

type NameProps = { name: string; onConfirm: (name: string) => void; onCancel: () => void };

/** Without a text, the server names the dates itself. */
function NameField({ name, onConfirm, onCancel }: NameProps) {
  const texts = useTexts();
  const [text, setText] = useState("");
  return (
    <form
      className="standard-header"
      onSubmit={(event) => {
        event.preventDefault();
        onConfirm(text);
      }}
    >
      <input
        type="text"
        enterKeyHint="done"
        className="header-title header-text-input"
        data-item-id="customNameEditField"
        aria-label={texts.IDS_BTN_RENAME_R}
        placeholder={name}
        // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just tapped.
        autoFocus
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // Only the naming ends, not the panel that it stands in.
          event.preventDefault();
          onCancel();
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
        onPress={onCancel}
      />
    </form>
  );
}
