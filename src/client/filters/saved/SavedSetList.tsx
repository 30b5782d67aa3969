import { observer } from "mobx-react-lite";
import type { FormEvent } from "react";
import { Choice, Choices } from "../../../shared/ui/choices/Choices.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { SavedSetsTab } from "./SavedSetsTab.ts";
import "./saved-filter-sets.css";

export const SavedSetList = observer(function SavedSetList({ tab }: { tab: SavedSetsTab }) {
  const { canRenameAndDelete, selectOrClear, selectedSet, savedSets, newName } = tab;
  const texts = useTexts();
  if (savedSets.length === 0) {
    return <EmptyState icon="filterg.svg" text={texts.NO_SAVED_FILTER_SETS} />;
  }
  return (
    <Choices label={texts.SAVED}>
      {savedSets.map((set) =>
        set === selectedSet && newName !== undefined ? (
          <NameField key={set.name} tab={tab} />
        ) : (
          <Choice
            key={set.id ?? set.name}
            isSingle
            text={set.name}
            checked={set === selectedSet}
            onChoose={() => selectOrClear(set)}
            end={set === selectedSet && canRenameAndDelete && <Tools tab={tab} name={set.name} />}
          />
        ),
      )}
    </Choices>
  );
});

function Tools({ tab, name }: { tab: SavedSetsTab; name: string }) {
  const texts = useTexts();
  return (
    <>
      <IconButton
        data-item-id="edit"
        className="edit-filter-icon"
        src="editg.svg"
        label={`${texts.IDS_BTN_RENAME_R}: ${name}`}
        onPress={() => tab.setNewName(name)}
      />
      <IconButton
        data-item-id="delete"
        className="delete-filter-icon"
        src="trashcang.svg"
        label={`${texts.DELETE}: ${name}`}
        onPress={() => void tab.deleteSelectedSet()}
      />
    </>
  );
}

const NameField = observer(function NameField({ tab }: { tab: SavedSetsTab }) {
  const texts = useTexts();
  const rename = (event: FormEvent) => {
    event.preventDefault();
    tab.selectOrClear();
  };
  return (
    <form className="saved-set-name" onSubmit={rename}>
      <input
        className="text-field-input"
        data-item-id="nameField"
        aria-label={texts.FILTER_SET_NAME}
        maxLength={255}
        // biome-ignore lint/a11y/noAutofocus: the user has asked for this field.
        autoFocus
        value={tab.newName}
        onInput={({ currentTarget }) => tab.setNewName(currentTarget.value)}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // Escape cancels the renaming. It must not also close the panel.
          event.preventDefault();
          tab.setNewName(undefined);
        }}
      />
      <IconButton
        type="submit"
        data-item-id="save"
        className="save-filter-icon"
        src="check.svg"
        label={texts.IDS_BTN_SAVE_S}
      />
    </form>
  );
});
